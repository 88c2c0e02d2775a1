export * from "./layoutMetrics";
export * from "./mapLayout";
export * from "./palette";
export * from "./tokens";
