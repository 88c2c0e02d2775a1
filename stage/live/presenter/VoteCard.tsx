import { useForm } from "@velmora/ui";
import { useEffect } from "react";
import { Text, View } from "react-native";
import type { StageVote } from "@/cloud/service/stage/cast";
import { StageButton } from "../../controls/StageButton";
import { StageInput } from "../../controls/StageInput";
import { stageStyles } from "../../controls/themeStyles";
import { readVoteForm, tallyOf } from "../interaction";
import { LiveCard, OptionResult } from "../parts";
import { useFinalText } from "../useFinalText";
import type { LivePart } from "./livePart";

const FRESH_FORM = { open: false, prompt: "", options: "赞成\n待讨论", error: "" };

/** Hiding the sheet closes the form, and keeps what was typed. */
export function useVoteForm(sheetVisible: boolean) {
  const form = useForm(FRESH_FORM);
  const { set } = form;
  useEffect(() => {
    if (!sheetVisible) set({ open: false, error: "" });
  }, [sheetVisible, set]);
  return form;
}

type FormPart = LivePart & { form: ReturnType<typeof useVoteForm> };

export function VoteCard(part: FormPart) {
  const { theme, cast, form } = part;
  const { open } = form.values;
  const toggle = (
    <StageButton
      theme={theme}
      icon={open ? undefined : "add"}
      label={open ? "收起" : "发起投票"}
      testID="jor-stage-live-new-vote-toggle"
      onPress={() => form.set({ open: !open, error: "" })}
    />
  );
  return (
    <LiveCard theme={theme} title={`现场投票（${cast.votes.length}）`} action={toggle}>
      {open && <VoteForm {...part} />}
      {cast.votes.map((vote) => (
        <VoteRow key={vote.id} {...part} vote={vote} />
      ))}
    </LiveCard>
  );
}

function VoteForm({ theme, busyAction, routines, form: { values, set } }: FormPart) {
  const prompt = useFinalText(values.prompt);
  const options = useFinalText(values.options);

  async function handleSubmitVoteForm() {
    const vote = readVoteForm(await prompt.read(), await options.read());
    set({ error: vote.error ?? "" });
    if (vote.error !== undefined) return;
    if (await routines.onCreateVote(vote.prompt, vote.options)) set(FRESH_FORM);
  }

  return (
    <>
      <StageInput
        ref={prompt.ref}
        autoFocus
        theme={theme}
        testID="jor-stage-vote-prompt-input"
        placeholder="投票题目（如：接下来先看哪个方案？）"
        value={values.prompt}
        onChangeText={(text) => set({ prompt: text })}
      />
      <StageInput
        ref={options.ref}
        theme={theme}
        tall={88}
        testID="jor-stage-vote-options-input"
        placeholder="每行一个选项，2–6 项"
        value={values.options}
        onChangeText={(text) => set({ options: text })}
      />
      <StageButton
        theme={theme}
        look="primary"
        label="立即向观众发起投票"
        testID="jor-stage-vote-submit"
        disabled={Boolean(busyAction)}
        onPress={handleSubmitVoteForm}
      />
    </>
  );
}

function VoteRow({ theme, routines, vote }: LivePart & { vote: StageVote }) {
  const { inset, stack, row, fill, body, bold, label } = stageStyles(theme);
  return (
    <View style={[inset, stack]}>
      <View style={row}>
        <Text style={[body, bold, fill]}>{vote.prompt}</Text>
        {vote.closed ? (
          <Text style={label}>已结束</Text>
        ) : (
          <StageButton
            theme={theme}
            look="destructive"
            label="结束"
            accessibilityLabel={`结束投票：${vote.prompt}`}
            onPress={() => routines.onCloseVote(vote.id)}
          />
        )}
      </View>
      {tallyOf(vote).map((tally) => (
        <OptionResult key={tally.index} theme={theme} tally={tally} />
      ))}
    </View>
  );
}
