export * from "./decodeText";
export * from "./pickFile";
export * from "./pickPhotos";
export * from "./shareFile";
