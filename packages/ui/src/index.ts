export * from "./icons/BrandMark";
export type { UiIconName } from "./icons/glyphs";
export * from "./icons/UiIcon";
export * from "./sheet/formatters";
export * from "./sheet/settingsTabs";
export * from "./sheet/sheetStyles";
export * from "./theme/frame";
export * from "./theme/parts";
export * from "./theme/useLayoutMetrics";
