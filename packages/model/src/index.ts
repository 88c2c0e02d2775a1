export * from "./libraryShelf";
export * from "./personalMethod";
