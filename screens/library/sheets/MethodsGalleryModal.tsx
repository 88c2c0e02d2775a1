/*
 * Lets the user start a mind map from an official or a personal method, with an optional topic,
 * and delete personal methods. Starting and deleting both run through one operation runner, which
 * supplies the pending id for the cards and the error for the header. The topic field is common to
 * both tabs. A successful start clears the topic and closes the sheet; a failed one leaves both as
 * they are.
 */
import type { AppActions } from "@velmora/model";
import {
  AlertLine,
  Chip,
  ChipRow,
  EmptyBox,
  SegmentedControl,
  SheetShell,
  TextField,
  useOperationRunner,
} from "@velmora/ui";
import { useState } from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import { OfficialMethodCard, PersonalMethodCard } from "./methodCards";
import type { LibrarySheetProps } from "./sheetProps";
import { useDraft } from "./useDraft";

export function MethodsGalleryModal({ model, actions, ...shell }: LibrarySheetProps) {
  const { frame } = shell;
  const { officialMethods, personalMethods } = model;
  const { attempt, pendingId, error } = useOperationRunner();
  const topic = useDraft();
  const [tab, setTab] = useState<"official" | "personal">("official");
  // null stands for no filter and matches the chip that shows all scenes.
  const [moment, setMoment] = useState<string | null>(null);
  // Holds one id at most, so asking to delete a second method withdraws the question on the first.
  const [confirmingId, setConfirmingId] = useState<string | null>(null);
  // An absent or empty label turns into an empty array, which flatMap drops, and the Set removes
  // repeats in first-seen order. Labels A, none, B, A give [A, B].
  const moments = [...new Set(officialMethods.flatMap(({ momentLabel }) => momentLabel || []))];

  // Serves both kinds of method, since the caller passes the matching action. The method id goes
  // to attempt as well, so the cards can tell which one is pending.
  async function start(id: string, operation: AppActions["startOfficialMethod"]) {
    // A topic of nothing but spaces is sent as undefined, so the method's default title applies. A
    // falsy result ends here, before anything is cleared or closed.
    if (!(await attempt(() => operation(id, topic.value.trim() || undefined), id))) return;
    topic.clearIfUnchanged();
    Keyboard.dismiss();
    shell.onClose();
  }

  async function remove(id: string) {
    // The first tap merely marks the card as confirming; the second tap on the same card goes on
    // to delete.
    if (confirmingId !== id) return setConfirmingId(id);
    // The confirming mark is cleared after the attempt whether or not it succeeded, so trying
    // again takes two taps.
    await attempt(() => actions.deletePersonalMethod(id), id);
    setConfirmingId(null);
  }

  const header = (
    <View style={own.header}>
      <SegmentedControl
        frame={frame}
        options={[
          { id: "official", label: `官方方法 (${officialMethods.length})` },
          { id: "personal", label: `我的方法 (${personalMethods.length})` },
        ]}
        value={tab}
        onChange={setTab}
        testIDPrefix="jor-methods-tab-"
      />
      <TextField
        {...topic.field}
        frame={frame}
        placeholder="填写本次思考主题（可选，留空用默认标题）"
        testID="jor-methods-topic-input"
      />
      {/* In the band that does not scroll: the button that failed may be far down the list. */}
      <AlertLine frame={frame} text={error} />
    </View>
  );

  // The filter chips appear from two distinct labels up, as a single one would offer no real
  // choice. Methods without a label are listed only under the chip for all scenes.
  const official = (
    <>
      {moments.length > 1 && (
        <ChipRow scroll>
          {[null, ...moments].map((label) => (
            <Chip
              key={label ?? ""}
              frame={frame}
              label={label ?? "全部场景"}
              selected={label === moment}
              onPress={() => setMoment(label)}
            />
          ))}
        </ChipRow>
      )}
      {officialMethods
        .filter(({ momentLabel }) => moment === null || momentLabel === moment)
        .map((method) => (
          <OfficialMethodCard
            key={method.id}
            method={method}
            frame={frame}
            pendingId={pendingId}
            onStart={() => void start(method.id, actions.startOfficialMethod)}
          />
        ))}
    </>
  );

  const personal = (
    <>
      {personalMethods.length === 0 && (
        <EmptyBox
          frame={frame}
          icon="method"
          title="尚未收藏个人思考方法"
          message="在任意脑图右上角文档菜单中选择「收成思考方法」，即可把常用分支结构沉淀到这里反复复用。"
        />
      )}
      {personalMethods.map((method) => (
        <PersonalMethodCard
          key={method.id}
          method={method}
          frame={frame}
          pendingId={pendingId}
          confirming={confirmingId === method.id}
          onStart={() => void start(method.id, actions.startPersonalMethod)}
          onDelete={() => void remove(method.id)}
        />
      ))}
    </>
  );

  return (
    <SheetShell
      {...shell}
      title="思考方法"
      subtitle="选择思考骨架直接展开为脑图"
      testID="jor-methods-modal"
      headerExtra={header}
    >
      {tab === "official" ? official : personal}
    </SheetShell>
  );
}

const own = StyleSheet.create({ header: { gap: 8 } });
