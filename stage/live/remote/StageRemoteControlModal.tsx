import { CENTERED, font } from "@velmora/ui";
import { useMemo } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { StageIconButton, StageTap } from "../../controls/StageButton";
import { StageAlert } from "../../controls/StageSheetFrame";
import { StageTitle } from "../../controls/StageTitle";
import { outlined, stageStyles } from "../../controls/themeStyles";
import { richTitle } from "../../scene/labels";
import { useStageWindow } from "../../scene/useStageWindow";
import { ListRow } from "../../sheets/ListRow";
import type { FollowedCast } from "../followCast";
import {
  GuestLoading,
  GuestMessage,
  type GuestProps,
  GuestScreen,
  useFollowedCast,
} from "../GuestScreen";
import { NIGHT } from "../nightTheme";
import { createRemote, type RemoteTarget, remoteViewOf } from "./remote";

interface RemotePart extends ReturnType<typeof remoteViewOf> {
  cast: FollowedCast;
  send(target: RemoteTarget | undefined): void;
}

const shared = stageStyles(NIGHT);

export function StageRemoteControlModal(props: GuestProps & { remoteToken: string }) {
  const { apiBase, publicationId, remoteToken } = props;
  const remote = useMemo(
    () => createRemote(apiBase, publicationId, remoteToken),
    [apiBase, publicationId, remoteToken],
  );
  const cast = useFollowedCast(remote.cast, props.visible);
  const view = remoteViewOf(cast);
  return (
    <GuestScreen
      {...props}
      theme={NIGHT}
      cast={cast}
      name="jor-stage-remote"
      closeLabel="退出遥控器"
      untitled="演说遥控器"
      statusTexts={{
        ended: "投屏已结束",
        connected: `已连线 · 第 ${view.index + 1}/${Math.max(1, view.pages.length)} 幕`,
        connecting: "正在连线…",
      }}
      action={
        <StageIconButton
          theme={NIGHT}
          icon={view.blackout ? "eye" : "eye-off"}
          accessibilityLabel="黑屏切换"
          testID="jor-stage-remote-blackout"
          selected={view.blackout}
          disabled={!view.blackoutToggled}
          onPress={() => remote.send(view.blackoutToggled)}
        />
      }
    >
      <View style={styles.column}>
        <StageAlert theme={NIGHT} text={cast.error} />
        <Controls {...view} cast={cast} send={remote.send} />
      </View>
    </GuestScreen>
  );
}

function Controls({ cast, pages, index, page, send, ...view }: RemotePart) {
  const { compactLandscape } = useStageWindow();
  if (cast.loading && !cast.stage) return <GuestLoading theme={NIGHT} />;
  if (cast.ended) {
    return (
      <GuestMessage
        theme={NIGHT}
        title="本次演说投屏已结束"
        text="主讲已停止在线投影或关闭当前场次。"
      />
    );
  }
  const turn = (target: RemoteTarget | undefined, direction: "prev" | "next", label: string) => (
    <StageTap
      theme={NIGHT}
      testID={`jor-stage-remote-${direction}`}
      disabled={!target}
      onPress={() => send(target)}
      style={[
        styles.turn,
        styles[direction],
        { minHeight: compactLandscape ? 52 : 96, opacity: target ? 1 : 0.5 },
      ]}
    >
      <Text style={[styles.large, direction === "next" && styles.onAccent]}>{label}</Text>
    </StageTap>
  );
  return (
    <>
      <View testID="jor-stage-remote-current" style={[shared.card, styles.current]}>
        <Text style={[shared.label, shared.accent, shared.figures]}>
          {`当前页面 · ${index + 1} / ${Math.max(1, pages.length)} · 步骤 ${view.step} / ${view.highestStep}`}
        </Text>
        <StageTitle
          text={page ? richTitle(page) : "等待同步…"}
          numberOfLines={1}
          style={styles.large}
        />
      </View>
      <ScrollView contentContainerStyle={styles.pages}>
        {[...pages.entries()].map(([position, listed]) => (
          <ListRow
            key={position}
            theme={NIGHT}
            title={richTitle(listed)}
            leading={<Text style={[shared.label, shared.figures]}>{position + 1}</Text>}
            selected={position === index}
            onPress={() => send({ page: listed, step: 0 })}
          />
        ))}
      </ScrollView>
      <View style={shared.row}>
        {turn(view.previous, "prev", "上一页")}
        {turn(view.next, "next", "下一页")}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  column: {
    flex: 1,
    width: "100%",
    maxWidth: 640,
    alignSelf: "center",
    paddingHorizontal: 16,
    paddingTop: 12,
    gap: 12,
  },
  current: { gap: 4 },
  large: { ...font(19, 27, "700"), color: NIGHT.ink },
  onAccent: { color: NIGHT.primaryInk },
  pages: { gap: 8 },
  turn: { ...CENTERED, borderRadius: 20 },
  prev: { ...outlined(NIGHT.surfaceAlt, NIGHT.border), flex: 2 },
  next: { ...outlined(NIGHT.accent, NIGHT.accent), flex: 3 },
});
