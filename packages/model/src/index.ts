export * from "./cloudAccount";
export * from "./cloudDocuments";
export * from "./cloudPresence";
export * from "./cloudSync";
export * from "./libraryEntry";
export * from "./libraryShelf";
export * from "./personalMethod";
