/*
 * Lists the devices signed in to the account and lets the user sign them out one at a time or all
 * others at once. The sessions, their loading state and error come from the devices object; the
 * card holds no state and only calls back into it. Its buttons are disabled while either the
 * shared runner or the device list is busy, so a request from here doesn't overlap another.
 */
import type { CloudDeviceSession } from "@velmora/model";
import {
  AlertLine,
  Card,
  Description,
  formatMobileSessionTime,
  ItemRow,
  SheetButton,
  Tag,
} from "@velmora/ui";
import type { AccountSheet } from "./sheetContext";
import type { DeviceSessions } from "./useDeviceSessions";
import { formatMobileSessionDevice } from "./wording";

interface SessionsProps {
  sheet: AccountSheet;
  devices: DeviceSessions;
}

/**
 * The current device gets a tag in place of the button, so its row can't sign it out; SignOut is
 * the way for that.
 */
function SessionRow({ sheet, devices, session }: SessionsProps & { session: CloudDeviceSession }) {
  const { frame, runner } = sheet;
  const { id, current, userAgent, createdAt, expiresAt } = session;
  return (
    <ItemRow
      frame={frame}
      testID={`jor-cloud-session-item-${id}`}
      marked={current}
      title={formatMobileSessionDevice(userAgent)}
      detail={`登录：${formatMobileSessionTime(createdAt)} · 过期：${formatMobileSessionTime(expiresAt)}`}
    >
      {current ? (
        <Tag frame={frame}>当前设备</Tag>
      ) : (
        <SheetButton
          small
          frame={frame}
          variant="danger"
          testID={`jor-cloud-session-revoke-${id}`}
          label="退出此设备"
          disabled={runner.busy || devices.busy}
          onPress={() => devices.revokeOne(id)}
        />
      )}
    </ItemRow>
  );
}

function SessionList({ sheet, devices }: SessionsProps) {
  const { frame, runner } = sheet;
  const { sessions } = devices;
  if (!devices.supported) {
    return (
      <Description frame={frame}>
        当前服务版本尚未开放多设备会话列表，可通过「修改密码」强制退出其他设备。
      </Description>
    );
  }
  // Empty counts as an answer only after a load without error. Before that, or beside an error
  // shown by the card, the list just stays blank.
  if (devices.loaded && sessions.length === 0 && !devices.error) {
    return <Description frame={frame}>暂无其他有效设备会话。</Description>;
  }
  // With only the current session listed there is no other device to sign out, so the button for
  // all others is left out.
  return (
    <>
      {sessions.map((session) => (
        <SessionRow key={session.id} sheet={sheet} devices={devices} session={session} />
      ))}
      {sessions.some(({ current }) => !current) && (
        <SheetButton
          frame={frame}
          variant="danger"
          testID="jor-cloud-sessions-revoke-others"
          label="退出其他所有设备"
          disabled={runner.busy || devices.busy}
          onPress={devices.revokeOthers}
        />
      )}
    </>
  );
}

export function SessionsCard({ sheet, devices }: SessionsProps) {
  const { frame, runner } = sheet;
  const refresh = (
    <SheetButton
      small
      frame={frame}
      testID="jor-cloud-sessions-refresh"
      label={devices.busy ? "刷新中…" : "刷新"}
      disabled={runner.busy || devices.busy}
      onPress={devices.refresh}
    />
  );
  return (
    <Card frame={frame} testID="jor-cloud-sessions-card" title="已登录设备" accessory={refresh}>
      <AlertLine frame={frame} text={devices.error} />
      <SessionList sheet={sheet} devices={devices} />
    </Card>
  );
}
