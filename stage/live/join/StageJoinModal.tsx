/*
 * Shows the sheet in which a user pastes a link or an id to join a talk. The text and its error
 * live in the form here; reading the text is left to readJoinText, and the caller gets the
 * finished link through onJoin.
 */
import { DEFAULT_CLOUD_API_BASE } from "@velmora/storage";
import {
  AlertLine,
  Description,
  type PresentationFrame,
  SheetButton,
  SheetShell,
  TextField,
  useOwnForm,
  VERBATIM,
} from "@velmora/ui";
import { Keyboard } from "react-native";
import { buildStageAudienceUrl } from "@/cloud/service/stage/links";
import type { StageLink } from "@/device/inbound/links";
import { readJoinText } from "./joinText";

interface StageJoinModalProps {
  visible: boolean;
  frame: PresentationFrame;
  reducedMotion: boolean;
  /** Where a bare publication id is looked for. */
  defaultApiBase: string;
  onClose(): void;
  onJoin(link: StageLink): void;
}

/**
 * Built once on loading, with dots for the id, so the placeholder has the same shape as a real
 * audience link.
 */
const EXAMPLE_LINK = buildStageAudienceUrl("...", DEFAULT_CLOUD_API_BASE);

export function StageJoinModal({ defaultApiBase, onJoin, onClose, ...sheet }: StageJoinModalProps) {
  const { frame } = sheet;
  const { values, set } = useOwnForm({ text: "", error: "" });

  // Runs from both the keyboard's go key and the button.
  function submit() {
    const link = readJoinText(values.text, defaultApiBase);
    // A refusal is an object with just an error, so it can go into the form as it is.
    if ("error" in link) return set(link);
    // Emptied before handing over, as the text may contain a remote token.
    set({ text: "", error: "" });
    Keyboard.dismiss();
    onJoin(link);
  }

  // Clears the error but leaves the text out of the change.
  function close() {
    set({ error: "" });
    onClose();
  }

  return (
    <SheetShell
      {...sheet}
      title="加入在线演说 / 遥控"
      testID="jor-stage-join-modal"
      onClose={close}
    >
      <Description frame={frame}>支持粘贴观众链接、含口令遥控链接或直接输入场次 ID</Description>
      <TextField
        {...VERBATIM}
        frame={frame}
        testID="jor-stage-join-input"
        accessibilityLabel="演说链接或场次 ID"
        placeholder={EXAMPLE_LINK}
        returnKeyType="go"
        value={values.text}
        onChangeText={(text) => set({ text, error: "" })}
        onSubmitEditing={submit}
      />
      <AlertLine frame={frame} text={values.error} />
      <SheetButton
        frame={frame}
        variant="primary"
        icon="stage"
        label="立即进入"
        testID="jor-stage-join-submit"
        onPress={submit}
      />
    </SheetShell>
  );
}
