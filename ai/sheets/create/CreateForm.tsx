/*
 * Renders the form in which the user describes a new map or presentation. It holds no state: each
 * field reports a patch through `onChange`, and the current `inputs` come back as props.
 * `inputs.mode` picks the mode's own fields and texts from a table, while topic, instruction,
 * running row and reference section are common to both modes. The main button calls `onStart`
 * whether or not a quote is on show; confirming a price happens in the quote card above it.
 */
import {
  Chip,
  ChipRow,
  type PresentationFrame,
  SectionLabel,
  SegmentedControl,
  SheetButton,
  TextField,
} from "@velmora/ui";
import { ReferenceSection } from "../ReferenceSection";
import { QuoteCard, RunningRow } from "../taskParts";
import type { AiRequest } from "../useAiRequest";
import type { ReferenceSource } from "../useReferenceSource";
import { CREATE_WORDING, DETAIL_CHOICES } from "../wording";
import {
  type CreateInputs,
  estimateSceneCount,
  MINUTE_CHOICES,
  MODES,
  PURPOSES,
  SCENARIOS,
} from "./inputs";

/**
 * Fields report only what changed, so the owner of `inputs` has to merge each patch into the rest.
 */
interface FieldsProps {
  frame: PresentationFrame;
  inputs: CreateInputs;
  onChange: (patch: Partial<CreateInputs>) => void;
}

/**
 * Pressing a scenario sends its topic, audience and length in one patch, so text typed into the
 * first two is replaced. `id` and `label` are split off first and never reach the inputs. A
 * scenario chip counts as selected by its topic alone: changing the audience or length keeps it
 * lit, changing one character of the topic does not.
 */
function PresentationFields({ frame, inputs, onChange }: FieldsProps) {
  return (
    <>
      <SectionLabel frame={frame}>快捷演说场景</SectionLabel>
      <ChipRow>
        {SCENARIOS.map(({ id, label, ...preset }) => (
          <Chip
            key={id}
            frame={frame}
            label={label}
            selected={inputs.topic === preset.topic}
            onPress={() => onChange(preset)}
          />
        ))}
      </ChipRow>
      <TextField
        frame={frame}
        placeholder="听众是谁（如：技术评审、客户、新成员，可选）"
        testID="jor-ai-pres-audience-input"
        value={inputs.audience}
        onChangeText={(audience) => onChange({ audience })}
      />
      <SectionLabel frame={frame}>
        预计时长（约 {estimateSceneCount(inputs.targetMinutes)} 幕）
      </SectionLabel>
      <ChipRow>
        {MINUTE_CHOICES.map((targetMinutes) => (
          <Chip
            key={targetMinutes}
            frame={frame}
            label={`${targetMinutes} 分钟`}
            selected={inputs.targetMinutes === targetMinutes}
            onPress={() => onChange({ targetMinutes })}
          />
        ))}
      </ChipRow>
    </>
  );
}

/**
 * Purpose and detail matter to map requests only. They stay in `inputs` when the mode changes, so
 * switching back finds the earlier choice.
 */
function MindmapFields({ frame, inputs, onChange }: FieldsProps) {
  return (
    <>
      <SectionLabel frame={frame}>思考目标</SectionLabel>
      <SegmentedControl
        frame={frame}
        options={PURPOSES}
        value={inputs.purpose}
        onChange={(purpose) => onChange({ purpose })}
      />
      <SectionLabel frame={frame}>展开粒度</SectionLabel>
      <SegmentedControl
        frame={frame}
        options={DETAIL_CHOICES}
        value={inputs.detail}
        onChange={(detail) => onChange({ detail })}
      />
    </>
  );
}

/**
 * Keyed by the values of `CreateMode`, because the form indexes it with `inputs.mode`; a new mode
 * needs an entry here. Both `Fields` components must accept the same props, since the form renders
 * whichever it gets without knowing which.
 */
const BY_MODE = {
  mindmap: {
    Fields: MindmapFields,
    placeholder: "输入一句话主题或问题，例如：梳理产品发布计划…",
    startLabel: "查看脑图点数报价",
  },
  presentation: {
    Fields: PresentationFields,
    placeholder: "输入演说目标或聚焦角度（可选，默认结构化阐述）…",
    startLabel: "查看演说点数报价",
  },
};

/**
 * `frame` is left out because the form takes it from `request`, which keeps the two from
 * differing.
 */
interface CreateFormProps extends Omit<FieldsProps, "frame"> {
  request: AiRequest;
  reference: ReferenceSource;
  offersModes: boolean;
  onStart: () => void;
}

export function CreateForm(props: CreateFormProps) {
  const { request, reference, inputs, onChange } = props;
  const { frame, busy } = request;
  // Mode names double as task types here. A quote for a map therefore disappears from the form
  // while the presentation mode is chosen, and the button goes back to its starting label.
  const quote = request.quote?.taskType === inputs.mode ? request.quote : null;
  const { Fields, placeholder, startLabel } = BY_MODE[inputs.mode];
  const idleLabel = quote ? "重新获取报价" : startLabel;
  // Spread into the running row, the reference section and the quote card, so that all of them act
  // on the same request with the same texts.
  const task = { request, wording: CREATE_WORDING };
  return (
    <>
      <TextField
        frame={frame}
        placeholder={placeholder}
        testID="jor-ai-topic-input"
        value={inputs.topic}
        onChangeText={(topic) => onChange({ topic })}
      />
      <Fields frame={frame} inputs={inputs} onChange={onChange} />
      <TextField
        multiline
        frame={frame}
        placeholder="补充背景或约束（可选）"
        testID="jor-ai-instruction-input"
        value={inputs.instruction}
        onChangeText={(instruction) => onChange({ instruction })}
      />
      <RunningRow {...task} />
      <ReferenceSection {...task} reference={reference} />
      {props.offersModes && (
        <ChipRow>
          {MODES.map(({ id, label }) => (
            <Chip
              key={id}
              frame={frame}
              label={label}
              selected={id === inputs.mode}
              onPress={() => onChange({ mode: id })}
            />
          ))}
        </ChipRow>
      )}
      {quote && <QuoteCard {...task} pending={quote} />}
      <SheetButton
        frame={frame}
        variant={quote ? "secondary" : "primary"}
        icon="ai"
        label={busy ? "正在处理…" : idleLabel}
        testID="jor-ai-start-mindmap"
        disabled={request.occupied}
        onPress={props.onStart}
      />
    </>
  );
}
