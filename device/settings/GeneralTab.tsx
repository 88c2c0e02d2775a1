/*
 * Builds the General tab from two cards whose values live in the app preferences and not in the
 * settings store. Each card subscribes through useAppPreferences and writes a patch with the one
 * field that changed. There is no save button: a choice is written as soon as it is made, and the
 * new preference then comes back through the hook to mark the selected option.
 */
import { resolveSheetEntryTitle } from "@velmora/format";
import { acceptsNewContent } from "@velmora/model";
import { updateAppPreferences, useAppPreferences } from "@velmora/storage";
import {
  Card,
  Chip,
  ChipRow,
  Description,
  SectionLabel,
  SegmentedControl,
  SwitchRow,
} from "@velmora/ui";
import { triggerSelectionFeedback } from "../haptics";
import type { TabProps } from "./settingsProps";

/**
 * The ids are the values written to the preferences, and "as const" keeps them as literal types,
 * so the id handed to onChange fits the preference field. Labels can change freely; ids cannot
 * without affecting stored choices.
 */
const THEME_MODES = [
  { id: "system", label: "跟随系统" },
  { id: "light", label: "浅色纸面" },
  { id: "dark", label: "深色夜间" },
] as const;

const MOTION_MODES = [
  { id: "system", label: "跟随系统" },
  { id: "reduce", label: "减弱动态" },
  { id: "off", label: "关闭动效" },
] as const;

const TITLE_WIDTH = { maxWidth: 160 };

function AppearanceCard({ frame }: TabProps) {
  const { themeMode, motionMode, hapticsEnabled } = useAppPreferences();
  return (
    <Card frame={frame} title="外观与交互">
      <SectionLabel frame={frame}>色彩外观</SectionLabel>
      <SegmentedControl
        frame={frame}
        options={THEME_MODES}
        value={themeMode}
        testIDPrefix="jor-settings-theme-"
        onChange={(themeMode) => updateAppPreferences({ themeMode })}
      />
      <SectionLabel frame={frame}>过渡与动态效果</SectionLabel>
      <SegmentedControl
        frame={frame}
        options={MOTION_MODES}
        value={motionMode}
        testIDPrefix="jor-settings-motion-"
        onChange={(motionMode) => updateAppPreferences({ motionMode })}
      />
      <SwitchRow
        frame={frame}
        testID="jor-settings-haptics-toggle"
        label="节点操作触感反馈"
        stateLabel={hapticsEnabled ? "已开启" : "已关闭"}
        value={hapticsEnabled}
        onChange={(enabled) => {
          // Passes the new switch value, because hapticsEnabled from this render still holds the
          // old one. Using the old one would ask for feedback under the setting that the user has
          // just left.
          triggerSelectionFeedback(enabled, motionMode);
          void updateAppPreferences({ hapticsEnabled: enabled });
        }}
      />
    </Card>
  );
}

/**
 * The target is stored as a document id, with null standing for the default inbox. If the stored
 * id belongs to no candidate, none of the chips is marked, since each compares its own id with the
 * stored one.
 */
function CaptureTargetCard({ frame, model }: TabProps) {
  const { quickCaptureTargetId } = useAppPreferences();
  // Builds the props that the default chip and the document chips share. With a stored id of "a",
  // choice("a") is selected while choice(null) and choice("b") are not.
  const choice = (id: string | null) => ({
    frame,
    selected: id === quickCaptureTargetId,
    onPress: () => updateAppPreferences({ quickCaptureTargetId: id }),
  });
  // Offers just the entries that can take new content, so a capture is not pointed at a document
  // that would refuse it.
  const candidates = model.entries.filter((entry) => acceptsNewContent(entry, model));
  return (
    <Card frame={frame} icon="inbox" title="「快速记录」写入目标">
      <Description frame={frame}>
        按文档唯一 ID 持久绑定，即使重命名该脑图也不会丢失归档路径：
      </Description>
      <ChipRow>
        <Chip {...choice(null)} label="自动使用「收件箱」" testID="jor-settings-inbox-default" />
        {candidates.map((entry) => (
          <Chip
            key={entry.id}
            {...choice(entry.id)}
            label={resolveSheetEntryTitle(entry)}
            textStyle={TITLE_WIDTH}
            testID={`jor-settings-inbox-doc-${entry.id}`}
          />
        ))}
      </ChipRow>
    </Card>
  );
}

export function GeneralTab(props: TabProps) {
  return (
    <>
      <AppearanceCard {...props} />
      <CaptureTargetCard {...props} />
    </>
  );
}
