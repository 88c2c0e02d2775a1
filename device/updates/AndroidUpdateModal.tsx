/*
 * Shows the update sheet, whose content depends on the updater's snapshot. With a newer release in
 * `available` it offers the download, the release page and a dismissal; otherwise it shows the
 * installed version, the latest message and a button to check again. The update work goes through
 * the updater passed in, and the sheet itself keeps just a busy flag and an error text. A
 * successful download hand-off or a dismissal closes it through onClose, while a failed hand-off
 * leaves it open with the reason.
 */
import {
  ButtonRow,
  Card,
  Description,
  NoticeLine,
  type PresentationFrame,
  SheetButton,
  SheetShell,
  Tag,
} from "@velmora/ui";
import { useState } from "react";
import { StyleSheet, Text } from "react-native";
import { CheckButton } from "./CheckButton";
import { formatUpdatePubDate, formatUpdateSize } from "./formatters";
import type { AndroidUpdateManifest } from "./manifest";
import { RELEASES_ADDRESS } from "./UpdateChecker";
import type { AndroidAppUpdater } from "./useAndroidAppUpdater";

interface ViewProps {
  updater: AndroidAppUpdater;
  frame: PresentationFrame;
}

interface AndroidUpdateModalProps extends ViewProps {
  visible: boolean;
  reducedMotion?: boolean;
  onClose: () => void;
}

function ReleaseCard({ updater, frame, release }: ViewProps & { release: AndroidUpdateManifest }) {
  const { currentVersionName, recommendedUpgrade } = updater.snapshot;
  const [date, size] = [formatUpdatePubDate(release.pubDate), formatUpdateSize(release.sizeBytes)];
  // A formatter gives null for a value it can't show, and the filter drops that part. A manifest
  // with a size but no date yields one part without a separator, and one with neither yields no
  // line at all.
  const details = [date && `发布日期 ${date}`, size && `安装包约 ${size}`].filter(Boolean);
  return (
    <Card
      frame={frame}
      icon="download"
      title={`v${currentVersionName} → v${release.versionName}`}
      accessory={
        <Tag frame={frame} tone={recommendedUpgrade ? "accent" : "muted"}>
          {recommendedUpgrade ? "建议升级" : "官网发行版"}
        </Tag>
      }
    >
      {details.length > 0 && <Description frame={frame}>{details.join(" · ")}</Description>}
      <Text style={frame.styles.body}>{release.notes ?? "包含功能完善与稳定性改进。"}</Text>
      <NoticeLine
        frame={frame}
        tone="muted"
        text="安全提示：下载 APK 后直接覆盖安装即可，请勿先卸载旧版，以免清除本机未同步文档。"
      />
    </Card>
  );
}

function VersionCard({ updater, frame }: ViewProps) {
  // A failed manual check fills errorMessage, which then replaces the shorter status message.
  const { currentVersionName, errorMessage, message } = updater.snapshot;
  return (
    <Card frame={frame} title={`当前版本 v${currentVersionName}`}>
      <Description frame={frame}>{errorMessage ?? message}</Description>
      <CheckButton updater={updater} frame={frame} testID="jor-update-recheck-btn" />
    </Card>
  );
}

export function AndroidUpdateModal(props: AndroidUpdateModalProps) {
  const { visible, updater, frame, reducedMotion, onClose } = props;
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  // Drops an old failure while hidden, so that a sheet that stays mounted doesn't reopen with it.
  // Testing `error` first ends the extra render pass; an unconditional call here would make React
  // render without end.
  if (!visible && error) setError("");
  const release = updater.snapshot.available;

  // Success means that the system accepted the link, not that the APK has been downloaded.
  async function download() {
    setBusy(true);
    setError("");
    const result = await updater.openDownload();
    // Released on either outcome and before closing, or the buttons would still be disabled when
    // the sheet is shown again.
    setBusy(false);
    if (result.ok) onClose();
    else setError(result.message || `无法打开系统浏览器，请手动访问 ${RELEASES_ADDRESS} 下载。`);
  }

  async function openReleasePage() {
    setError("");
    const result = await updater.openReleasePage();
    if (!result.ok) setError(result.message || "无法打开官网发布页，请稍后重试。");
  }

  // Shared by the three buttons of the release view, so none can be pressed while the download
  // link is being opened.
  const button = { frame, disabled: busy };
  return (
    <SheetShell
      visible={visible}
      frame={frame}
      reducedMotion={reducedMotion}
      onClose={onClose}
      testID="jor-update-modal"
      title={release ? `发现新版本 v${release.versionName}` : "应用版本与更新"}
      subtitle="官网直装发行版 · 覆盖安装保留本机数据"
      messages={{ error }}
    >
      {release ? (
        <>
          <ReleaseCard updater={updater} frame={frame} release={release} />
          <SheetButton
            {...button}
            variant="primary"
            icon="external"
            label="前往浏览器下载更新"
            testID="jor-update-download-btn"
            onPress={download}
          />
          <ButtonRow>
            <SheetButton
              {...button}
              style={own.half}
              label="官网发布页"
              testID="jor-update-release-page-btn"
              onPress={openReleasePage}
            />
            <SheetButton
              {...button}
              style={own.half}
              label="暂不提醒此版本"
              testID="jor-update-dismiss-btn"
              onPress={() => updater.dismissBanner().then(onClose)}
            />
          </ButtonRow>
        </>
      ) : (
        <VersionCard updater={updater} frame={frame} />
      )}
    </SheetShell>
  );
}

const own = StyleSheet.create({ half: { flex: 1 } });
