/*
 * Shows a presentation to its audience, either following the presenter or browsing freely. Each
 * render derives one view from the cast's state and the browsing form, and Picture, Whereabouts
 * and the follow button all draw from it, so they agree on the scene. Browsing changes only the
 * local form. The interaction sheet stands beside the screen and shares the same cast and
 * audience.
 */
import { resolveStageThemePalette, type StageThemePalette } from "@velmora/format";
import { HAIRLINE, ROW, useForm } from "@velmora/ui";
import { type ComponentRef, useMemo, useRef, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { StageButton, StageIconButton } from "../../controls/StageButton";
import { StageTitle } from "../../controls/StageTitle";
import { perTheme, stageStyles } from "../../controls/themeStyles";
import { richTitle } from "../../scene/labels";
import { Slide, SlideBackdrop } from "../../scene/Slide";
import { StageCanvasNative } from "../../scene/StageCanvasNative";
import { useStageWindow } from "../../scene/useStageWindow";
import { AudienceBlackout } from "../Blackout";
import type { FollowedCast } from "../followCast";
import {
  GuestLoading,
  GuestMessage,
  type GuestProps,
  GuestScreen,
  useFollowedCast,
} from "../GuestScreen";
import { audienceViewOf, type Browsing, createAudience } from "./audience";
import { InteractionSheet } from "./InteractionSheet";

const ENDED = "本次演说投屏已结束";

/**
 * The derived view together with what its drawing needs, passed whole to both Picture and
 * Whereabouts.
 */
interface ViewerPart extends ReturnType<typeof audienceViewOf> {
  theme: StageThemePalette;
  cast: FollowedCast;
  reducedMotion: boolean;
}

export function StageAudienceViewerModal(props: GuestProps) {
  const { visible, apiBase, publicationId, reducedMotion } = props;
  // Kept between renders because it owns the cast: a new one on each render would make
  // useFollowedCast connect again every time.
  const audience = useMemo(() => createAudience(apiBase, publicationId), [apiBase, publicationId]);
  const cast = useFollowedCast(audience.cast, visible);
  const browsing = useForm<Browsing>({ mode: "follow", browseIndex: 0 });
  // Only the wish to have the sheet open. The sheet also needs a visible screen and a running
  // cast, so it closes by itself when the cast ends.
  const [interacting, setInteracting] = useState(false);
  const view = audienceViewOf(cast, browsing.values);
  const { exploring } = view;
  // The scene's own theme comes before the presentation's, so the whole screen, bars included, may
  // change colour with the scene. Before anything has arrived the id is undefined.
  const themeId = view.scene?.themeId ?? cast.stage?.themeId;
  // Keeps the palette the same object for as long as the id stays the same.
  const theme = useMemo(() => resolveStageThemePalette(themeId), [themeId]);
  const part: ViewerPart = { ...view, theme, cast, reducedMotion };
  const styles = stylesOf(theme);

  // The follow button switches the mode together with a browse by 0, a move of no scenes. The
  // scene's id is the key of Picture, so a new scene mounts a new one whose scrolling starts at
  // the top.
  return (
    <>
      <GuestScreen
        {...props}
        theme={theme}
        cast={cast}
        name="jor-stage-audience"
        closeLabel="离开演说观众席"
        untitled="演说观众席"
        statusTexts={{
          ended: ENDED,
          connected: exploring ? "自由浏览模式" : "实时同步主讲画面",
          connecting: "正在同步演说…",
        }}
        action={
          <StageButton
            theme={theme}
            label={exploring ? "回到主讲" : "跟随主讲"}
            testID="jor-stage-audience-follow-toggle"
            selected={exploring}
            onPress={() =>
              browsing.set({ mode: exploring ? "follow" : "explore", ...view.browse(0) })
            }
          />
        }
      >
        <View style={styles.body}>
          <Picture key={view.scene?.id} {...part} />
        </View>
        <View style={styles.bottomBar}>
          <Whereabouts {...part} onBrowse={(by) => browsing.set(view.browse(by))} />
          <StageButton
            theme={theme}
            look="primary"
            icon="users"
            label={`提问与投票 (${cast.questions.length + cast.votes.length})`}
            testID="jor-stage-audience-interact"
            disabled={cast.ended}
            onPress={() => setInteracting(true)}
          />
        </View>
      </GuestScreen>
      <InteractionSheet
        visible={visible && interacting && !cast.ended}
        theme={theme}
        reducedMotion={reducedMotion}
        cast={cast}
        audience={audience}
        onClose={() => setInteracting(false)}
      />
    </>
  );
}

function Picture({ theme, cast, scene, step, blackout, exploring, ...part }: ViewerPart) {
  // Hooks have to stay above the early returns below, since React needs the same ones on every
  // render.
  const { isNarrowPortrait, compactLandscape } = useStageWindow();
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null);
  // The order of these cases matters. The end hides even a scene that is still known, and loading
  // shows only while there is neither a presentation nor an error. A blackout comes before the
  // scene, and an error is shown here only when there is no scene to draw.
  if (cast.ended)
    return <GuestMessage theme={theme} title={ENDED} text="感谢观看，主讲人已关闭实时投屏场次。" />;
  if (cast.loading && !cast.stage && !cast.error) return <GuestLoading theme={theme} />;
  if (blackout) return <AudienceBlackout />;
  if (!scene) return <GuestMessage theme={theme} text={cast.error || "等待主讲开始第一页内容…"} />;

  function followReveal() {
    // Runs when the slide's content changes size, as when a step reveals more of it, and brings
    // the new end into view. Step 0 stays at the top, and someone browsing freely is not moved.
    // With reduced motion it jumps instead of gliding.
    if (!exploring && step > 0) scroller.current?.scrollToEnd({ animated: !part.reducedMotion });
  }

  return (
    <>
      <SlideBackdrop theme={theme} />
      <ScrollView
        ref={scroller}
        onContentSizeChange={followReveal}
        contentContainerStyle={stylesOf(theme).slide}
      >
        <Slide scene={scene}>
          <StageCanvasNative
            published
            scene={scene}
            theme={theme}
            mode="play"
            currentStep={step}
            isNarrowPortrait={isNarrowPortrait}
            compactLandscape={compactLandscape}
            assetDataUris={cast.stage?.assetUris}
          />
        </Slide>
      </ScrollView>
    </>
  );
}

function Whereabouts(part: ViewerPart & { onBrowse(by: number): void }) {
  const { theme, scene, exploring, position, browseCount, onBrowse } = part;
  const { row, fill, heading, figures, label } = stageStyles(theme);
  // Following, or with at most one scene to browse, there is nowhere to step to, so the title
  // takes the place of the arrows.
  if (!exploring || browseCount <= 1) {
    return (
      <View style={fill}>
        <StageTitle text={scene ? richTitle(scene) : "演说现场"} numberOfLines={1} style={label} />
      </View>
    );
  }
  const arrow = (icon: "chevron-left" | "chevron-right", name: string, by: number) => (
    <StageIconButton
      theme={theme}
      icon={icon}
      accessibilityLabel={name}
      onPress={() => onBrowse(by)}
    />
  );
  // The position counts from 0, so position 2 of 8 reads 3 / 8.
  return (
    <View style={[row, fill]}>
      {arrow("chevron-left", "上一幕", -1)}
      <Text style={[heading, figures]}>{`${position + 1} / ${browseCount}`}</Text>
      {arrow("chevron-right", "下一幕", 1)}
    </View>
  );
}

/**
 * The body takes the height between the bars. The blackout fills only its parent, so the bars stay
 * in reach while the picture is hidden.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    body: { flex: 1 },
    slide: { paddingVertical: 16 },
    bottomBar: {
      ...ROW,
      gap: 8,
      paddingHorizontal: 16,
      paddingTop: 10,
      borderTopWidth: HAIRLINE,
      borderTopColor: theme.border,
    },
  }),
);
