/**
 * Lists the settings tabs in order and derives their id type.
 */
export const SETTINGS_TABS = [
  { id: "general", label: "通用与外观" },
  { id: "account", label: "账号与同步" },
  { id: "storage", label: "存储与备份" },
  { id: "about", label: "更新与关于" },
] as const;

export type SettingsTab = (typeof SETTINGS_TABS)[number]["id"];
