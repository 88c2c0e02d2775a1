/*
 * Lets a member of the audience vote and put questions to the presenter. The votes, questions and
 * error on show are read from the cast, while the sheet itself keeps only the draft and what is
 * being sent. Presses go out through audience, and the sheet adds nothing to the lists by itself.
 */
import { useState } from "react";
import { Text } from "react-native";
import { StageButton, StageTap } from "../../controls/StageButton";
import { StageInput } from "../../controls/StageInput";
import {
  SheetScroller,
  StageSheetFrame,
  type StageSheetProps,
} from "../../controls/StageSheetFrame";
import { stageStyles } from "../../controls/themeStyles";
import type { FollowedCast } from "../followCast";
import { tallyOf } from "../interaction";
import { LiveCard, OptionResult, QuestionRow } from "../parts";
import { useFinalText } from "../useFinalText";
import type { Audience } from "./audience";

interface InteractionSheetProps extends StageSheetProps {
  visible: boolean;
  cast: FollowedCast;
  audience: Audience;
}

export function InteractionSheet({ cast, audience, ...sheet }: InteractionSheetProps) {
  const { theme } = sheet;
  const { inset, label } = stageStyles(theme);
  const [typed, setTyped] = useState("");
  const [sending, setSending] = useState(false);
  // The id of the vote whose answer is on its way, or null.
  const [voting, setVoting] = useState<string | null>(null);
  const input = useFinalText(typed);

  async function handleSubmitQuestion() {
    // Set before the text is read, so the button is already disabled during that wait.
    setSending(true);
    // The button was enabled on the strength of typed, so the text that is actually read is
    // trimmed and tested again.
    const text = (await input.read()).trim();
    // Blank text is never sent, and the draft is cleared only when asking succeeds, so a refused
    // question stays in the field.
    if (text && (await audience.ask(text))) setTyped("");
    setSending(false);
  }

  async function handleCastVote(voteId: string, optionIndex: number) {
    // One vote is sent at a time across the whole sheet: only the options of the vote under way
    // are disabled, and presses on the others are ignored here.
    if (voting !== null) return;
    setVoting(voteId);
    await audience.vote(voteId, optionIndex);
    setVoting(null);
  }

  // In a window 800 high the sheet may take 656, of which the scrolling part takes at most 420. A
  // closed vote still shows its results, but its options can't be pressed. Any question status
  // other than taken reads as waiting for the presenter.
  return (
    <StageSheetFrame
      {...sheet}
      title="观众提问与现场投票"
      closeLabel="关闭提问与投票"
      closeTestID="jor-stage-audience-interact-close"
      heightShare={0.82}
      errorText={cast.error}
      testID="jor-stage-audience-interact-sheet"
    >
      <SheetScroller maxHeight={420}>
        {cast.votes.map((vote) => (
          <LiveCard
            key={vote.id}
            theme={theme}
            title={vote.prompt}
            action={vote.closed && <Text style={label}>已结束</Text>}
          >
            {tallyOf(vote).map((tally) => (
              <StageTap
                key={tally.index}
                theme={theme}
                testID={`jor-stage-audience-vote-${vote.id}-${tally.index}`}
                disabled={vote.closed || voting === vote.id}
                onPress={() => handleCastVote(vote.id, tally.index)}
                style={inset}
              >
                <OptionResult theme={theme} tally={tally} />
              </StageTap>
            ))}
          </LiveCard>
        ))}
        <LiveCard theme={theme} title="向主讲提问">
          <StageInput
            ref={input.ref}
            theme={theme}
            testID="jor-stage-audience-question-input"
            placeholder="输入想补充讨论的问题…"
            value={typed}
            onChangeText={setTyped}
          />
          <StageButton
            theme={theme}
            look="primary"
            label={sending ? "正在发送…" : "发送问题"}
            testID="jor-stage-audience-question-submit"
            disabled={sending || !typed.trim()}
            onPress={handleSubmitQuestion}
          />
          {cast.questions.map(({ id, text, status }) => (
            <QuestionRow
              key={id}
              theme={theme}
              text={text}
              taken={status === "taken"}
              status={status === "taken" ? "主讲已采纳" : "等待主讲回应"}
            />
          ))}
        </LiveCard>
      </SheetScroller>
    </StageSheetFrame>
  );
}
