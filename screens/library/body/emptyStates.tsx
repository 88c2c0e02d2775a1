/*
 * Draws what fills the library's body when it has no rows to show: loading, a failure, the ways to
 * start a first map, or a filter that matches nothing. Each state goes through Placeholder, which
 * stacks optional artwork, an optional title, the message and its children. EmptyList chooses
 * between the start cards and the filter wording. The title and the advice for a filter come from
 * two functions that read the same state separately, so a new filter value has to be considered in
 * both.
 */
import { ButtonRow, type PresentationFrame, SheetButton, TextButton, UiIcon } from "@velmora/ui";
import type { ReactNode } from "react";
import { ActivityIndicator, StyleSheet, Text, View } from "react-native";
import { EmptyBranchArtwork } from "../entries/artwork";
import { isHomeView } from "../state/filters";
import type { Library, LibraryProps } from "../state/useLibrary";
import { StartCard, type StartOption } from "./StartCard";

interface PlaceholderProps {
  frame: PresentationFrame;
  artwork?: ReactNode;
  title?: string;
  message: string;
  /**
   * Gives the message the alert role, so that assistive technology announces it; without it the
   * text has no role.
   */
  alert?: boolean;
  children?: ReactNode;
}

/** What stands in the middle of the screen in place of a list. */
export function Placeholder({ frame, artwork, title, message, alert, children }: PlaceholderProps) {
  const { styles } = frame;
  return (
    <View style={[styles.center, own.placeholder]}>
      {artwork}
      {title ? <Text style={styles.emptyTitle}>{title}</Text> : null}
      <Text role={alert ? "alert" : undefined} style={[styles.emptyMessage, own.message]}>
        {message}
      </Text>
      {children}
    </View>
  );
}

export function LoadingState({ library: { frame } }: LibraryProps) {
  const spinner = <ActivityIndicator aria-label="正在读取文档" color={frame.colors.brand} />;
  return <Placeholder frame={frame} artwork={spinner} message="正在读取脑图…" />;
}

export function ErrorState({ library }: LibraryProps) {
  // An empty or missing libraryError falls back to the fixed sentence, because the test below is
  // || and not ??.
  const { frame, facts, actions, store, controlsDisabled } = library;
  return (
    <Placeholder
      alert
      frame={frame}
      artwork={<UiIcon name="warning" size={28} color={frame.colors.warning} />}
      title="暂时无法读取文档"
      message={facts.libraryError || "文档尚未读取完成，请重试。"}
    >
      <TextButton
        primary
        frame={frame}
        label="重新读取"
        testID="jor-library-retry"
        disabled={controlsDisabled}
        onPress={() => void store.run(actions.retry)}
      />
    </Placeholder>
  );
}

/**
 * The satisfies check holds each entry to StartOption but keeps the three keys known, so a
 * misspelt FIRST_STEPS key does not compile.
 */
const FIRST_STEPS = {
  blank: {
    id: "jor-empty-new",
    icon: "add",
    title: "新建空白脑图",
    desc: "写下中心主题，按直觉自由展开分支",
  },
  ai: {
    id: "jor-empty-ai",
    icon: "ai",
    title: "一句话 AI 新建脑图",
    desc: "输入一句主题或问题，先预览大纲草稿再创建",
  },
  photo: {
    id: "jor-empty-photo",
    icon: "camera",
    title: "拍照 / 选图转脑图",
    desc: "拍板书、书页或手写笔记，AI 直读生成结构化脑图",
  },
} satisfies Record<string, StartOption>;

function Onboarding({ library }: LibraryProps) {
  const { frame, store, shortWindow } = library;
  const { brand, border, surface } = frame.colors;
  // One flag, workDisabled, switches off all five ways to start together; the retry and filter
  // buttons of the other placeholders follow controlsDisabled instead.
  const control = { frame, disabled: library.workDisabled };
  return (
    <Placeholder
      frame={frame}
      artwork={!shortWindow && <EmptyBranchArtwork {...{ brand, border, surface }} />}
      title="从一个中心想法开始"
      message="脑图默认保存在本机，断网可用，任选一种方式起步："
    >
      <View style={own.steps}>
        <StartCard
          {...control}
          option={FIRST_STEPS.blank}
          onPress={store.handleCreateNewDocument}
        />
        <StartCard {...control} option={FIRST_STEPS.ai} onPress={() => store.openSheet("ai")} />
        <StartCard {...control} option={FIRST_STEPS.photo} onPress={store.openPhotoFlow} />
        <ButtonRow>
          <SheetButton
            {...control}
            grow
            icon="import"
            label="导入已有脑图"
            testID="jor-empty-import"
            onPress={() => store.openSheet("import")}
          />
          <SheetButton
            {...control}
            grow
            icon="map"
            label="打开示例文档"
            testID="jor-empty-example"
            onPress={store.openExample}
          />
        </ButtonRow>
      </View>
    </Placeholder>
  );
}

/**
 * The first match wins, and the collection outranks the scope and the location: "pinned" under the
 * "shared" scope still speaks of pinned maps. A collection value other than "pinned", "ungrouped"
 * or "all" counts as one particular group.
 */
function filteredTitle({ state, facts: { signedIn } }: Library): string {
  const { collectionFilter, libraryScope, locationFilter } = state;
  if (collectionFilter === "pinned") return "暂无置顶脑图";
  if (collectionFilter === "ungrouped") return "暂无未分组脑图";
  if (collectionFilter !== "all") return "当前分组暂无脑图";
  if (libraryScope === "recent") return "暂无最近打开的脑图";
  if (libraryScope === "shared") return signedIn ? "暂无与我共享的脑图" : "登录后可查看共享脑图";
  if (locationFilter === "cloud") return signedIn ? "暂无云端同步脑图" : "尚未登录云端账户";
  return locationFilter === "local" ? "本机暂无已下载脑图" : "我的脑图为空";
}

/**
 * Keeps the order of filteredTitle, collection first, so that the button undoes the filter the
 * title names.
 */
function filteredAdvice({ state, facts, store }: Library) {
  if (state.collectionFilter !== "all") {
    return {
      message: "可通过文档菜单的「移至分组」或「置顶脑图」来整理。",
      button: {
        label: "显示全部分组",
        testID: "jor-empty-clear-collection",
        onPress: () => store.set({ collectionFilter: "all" }),
      },
    };
  }
  const goHome = {
    label: "回到我的脑图",
    // Scope and location go back together, since a leftover "cloud" or "local" would still narrow
    // "mine". The collection needs no reset: past the branch above it is already "all".
    onPress: () => store.set({ libraryScope: "mine", locationFilter: "all" }),
  };
  const { libraryScope, locationFilter } = state;
  // The location counts only under "mine". Signed out, with scope "recent" and a leftover location
  // of "cloud", this is false and the button leads home instead of to the login.
  const inCloud =
    libraryScope === "shared" || (libraryScope === "mine" && locationFilter === "cloud");
  if (facts.signedIn || !inCloud)
    return { message: "可切换筛选条件或新建一份脑图。", button: goHome };

  const signIn = {
    primary: true,
    label: "登录云端账户",
    testID: "jor-empty-scope-login",
    onPress: store.openAccount,
  };
  return {
    message: "本机脑图无需登录即可正常使用；登录云账户后可跨设备自动同步或查看协作文档。",
    button: signIn,
  };
}

export function EmptyList({ library }: LibraryProps) {
  const { frame, state, lists } = library;
  // Both tests are needed: an empty result under some filter must not look like a library that has
  // never held a map.
  if (isHomeView(state) && lists.unifiedEntries.length === 0) {
    return <Onboarding library={library} />;
  }
  // The button is spread before frame and disabled, so advice cannot override those two.
  const { message, button } = filteredAdvice(library);
  return (
    <Placeholder frame={frame} title={filteredTitle(library)} message={message}>
      <TextButton {...button} frame={frame} disabled={library.controlsDisabled} />
    </Placeholder>
  );
}

const own = StyleSheet.create({
  placeholder: { paddingHorizontal: 0, paddingVertical: 16 },
  message: { maxWidth: 340 },
  steps: { width: "100%", maxWidth: 420, marginTop: 4, gap: 10 },
});
