/*
 * Shows how local storage and cloud sync relate, names the server in use, and offers a way to the
 * account sheet when the caller supplies one.
 */
import { DEFAULT_CLOUD_API_BASE } from "@velmora/storage";
import { Card, Description, SheetButton } from "@velmora/ui";
import type { TabProps } from "./settingsProps";

export function AccountTab({ frame, model, onOpenAccount, onClose }: TabProps) {
  const email = model.cloudAccount?.email;
  // Uses || so that an empty address, like a missing one, falls back to the default and the text
  // below names a server.
  const base = model.cloudApiBase || DEFAULT_CLOUD_API_BASE;
  return (
    <Card frame={frame} title="云端账户与同步说明">
      {onOpenAccount && (
        <SheetButton
          frame={frame}
          testID="jor-settings-open-account"
          label={email ? `管理云端账户、已登录设备（${email}） →` : "配置服务地址或登录云账户 →"}
          onPress={() => {
            // Closes this sheet before opening the account sheet, so that the two are not stacked.
            onClose();
            onOpenAccount();
          }}
        />
      )}
      <Description frame={frame}>
        {`数据与隐私边界：脑图默认写入本机存储，断网与未登录状态下均可完整编辑与导出。仅在主动登录云账户且未标记「仅本机」时，才会向当前配置的服务端（${base}）同步更新包。`}
      </Description>
    </Card>
  );
}
