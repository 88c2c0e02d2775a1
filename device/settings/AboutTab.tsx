/*
 * Builds the About tab of the settings sheet. When an updater is passed in, its snapshot drives a
 * version card, which shows either the update controls or a line about system distribution;
 * without one, a plain description of the app takes its place. The download goes through the
 * settings store, so its outcome appears in the sheet's shared message lines, while the updater's
 * own progress and errors are drawn inside the card. The example document button stands below in
 * both cases.
 */
import { AlertLine, Card, Description, NoticeLine, SheetButton, Tag } from "@velmora/ui";
import { CheckButton } from "../updates/CheckButton";
import type { AndroidAppUpdater } from "../updates/useAndroidAppUpdater";
import type { TabProps } from "./settingsProps";

/**
 * Makes the updater required, whereas the tab props carry it as an optional androidUpdater.
 * AboutTab checks once, and the components below need no further test.
 */
type UpdateProps = TabProps & { updater: AndroidAppUpdater };

/**
 * Appended to the release notes because removing the old app first would also delete documents
 * that exist only on this device.
 */
const INSTALL_ADVICE = "下载后直接覆盖安装即可，请勿先卸载旧版，以免清除本机未同步文档。";

/**
 * An error phase without an error text falls back to the ordinary message, so the status line is
 * not replaced by an empty alert. The empty entries are filtered out before joining: without notes
 * the advice stands alone, with no blank lines above it.
 */
function UpdateStatus({ frame, state, store, updater }: UpdateProps) {
  const { phase, message, errorMessage, available } = updater.snapshot;
  return (
    <>
      {phase === "error" && errorMessage ? (
        <AlertLine frame={frame} text={errorMessage} />
      ) : (
        <Description frame={frame}>{message}</Description>
      )}
      {available && (
        <>
          <NoticeLine
            frame={frame}
            tone="muted"
            text={[available.notes, INSTALL_ADVICE].filter(Boolean).join("\n\n")}
          />
          <SheetButton
            frame={frame}
            variant="primary"
            icon="external"
            testID="jor-settings-update-download"
            label={`下载更新 v${available.versionName}`}
            disabled={state.busy}
            onPress={() => store.runTask(updater.openDownload)}
          />
        </>
      )}
      <CheckButton
        updater={updater}
        frame={frame}
        testID="jor-settings-check-update"
        disabled={state.busy}
        beforeCheck={store.clearMessages}
      />
    </>
  );
}

function UpdateCard(props: UpdateProps) {
  const { frame } = props;
  // The build number is compared with null and not tested for truth, so a code of 0 would still be
  // shown.
  const { supported, currentVersionName, currentVersionCode } = props.updater.snapshot;
  return (
    <Card
      frame={frame}
      testID="jor-settings-update-card"
      icon="download"
      title="应用版本与更新"
      accessory={<Tag frame={frame}>{`v${currentVersionName}`}</Tag>}
    >
      {currentVersionCode !== null && (
        <Description frame={frame}>{`内部构建号 ${currentVersionCode}`}</Description>
      )}
      {supported ? (
        <UpdateStatus {...props} />
      ) : (
        <Description
          frame={frame}
        >{`当前版本 v${currentVersionName}，遵循所在系统应用分发与更新机制。`}</Description>
      )}
    </Card>
  );
}

export function AboutTab(props: TabProps) {
  const { frame, actions, androidUpdater, state, onClose } = props;
  return (
    <>
      {androidUpdater ? (
        <UpdateCard {...props} updater={androidUpdater} />
      ) : (
        <Card frame={frame} title="澜栖脑图 Corvenda">
          <Description frame={frame}>
            让思路，像澜栖一样展开。本地优先的思考与脑图工作室，所有脑图默认保存于设备本机存储。
          </Description>
        </Card>
      )}
      <Card frame={frame} title="演示与体验">
        <SheetButton
          frame={frame}
          testID="jor-settings-open-example"
          label="打开示例文档"
          disabled={state.busy}
          onPress={() => {
            // The sheet closes before the document is created, so the example does not open behind
            // it. The call bypasses runTask, and its result is therefore not reported in the
            // sheet.
            onClose();
            void actions.createExampleDocument(false);
          }}
        />
      </Card>
    </>
  );
}
