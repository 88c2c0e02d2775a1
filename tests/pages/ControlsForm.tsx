/*
 * Lays out a sample of the form controls with fixed texts, in the frame that the caller passes in.
 * Two pieces of local state make the theme choice and the switch answer to presses, and nothing is
 * reported to the caller. Buttons without a handler are there for their looks.
 */
import {
  AlertLine,
  BusyRow,
  ButtonRow,
  Card,
  CheckRow,
  Chip,
  ChipRow,
  Description,
  EmptyBox,
  NoticeLine,
  type PresentationFrame,
  ProgressBar,
  SectionLabel,
  SegmentedControl,
  SheetButton,
  SwitchRow,
  Tag,
  TextField,
} from "@velmora/ui";
import { useState } from "react";

/**
 * The ids are the values that the control hands to setTheme, so the starting value has to be one
 * of them.
 */
const THEMES = [
  { id: "system", label: "跟随系统" },
  { id: "light", label: "浅色纸面" },
  { id: "dark", label: "深色夜间" },
];

/** One of each form control. */
export function ControlsForm({ frame }: { frame: PresentationFrame }) {
  // Choosing a theme moves the selection but does not restyle the form, since colours come from
  // the frame.
  const [theme, setTheme] = useState("system");
  // The switch and the check row share this value, so pressing either changes both.
  const [on, setOn] = useState(true);
  // The progress value is written by hand to match the text above it: 48 / 120 = 0.4.
  return (
    <>
      <AlertLine frame={frame} text="两次输入的密码不一致。" />
      <NoticeLine frame={frame} text="已与云端核对最新状态。" />
      <Card
        frame={frame}
        title="外观与交互"
        icon="palette"
        accessory={<Tag frame={frame}>v1.0</Tag>}
      >
        <SectionLabel frame={frame}>色彩外观</SectionLabel>
        <SegmentedControl frame={frame} options={THEMES} value={theme} onChange={setTheme} />
        <SwitchRow
          frame={frame}
          label="节点操作触感反馈"
          stateLabel={on ? "已开启" : "已关闭"}
          value={on}
          onChange={setOn}
        />
        <CheckRow frame={frame} label="我已知晓" value={on} onChange={setOn} />
        <ChipRow>
          <Chip frame={frame} label="收件箱" icon="inbox" selected />
          <Chip frame={frame} label="读书笔记" />
          <SheetButton frame={frame} label="刷新" icon="retry" small />
        </ChipRow>
        <Description frame={frame}>已存储 48 / 120 份本机脑图</Description>
        <ProgressBar frame={frame} label="存储用量" value={0.4} />
        <ButtonRow>
          <SheetButton frame={frame} label="导出完整备份" variant="primary" icon="download" grow />
          <SheetButton frame={frame} label="清理" variant="danger" grow />
        </ButtonRow>
        <SheetButton frame={frame} label="需要更多帮助？" variant="link" />
      </Card>
      <BusyRow frame={frame} text="正在处理…" />
      <TextField frame={frame} multiline placeholder="粘贴大纲…" />
      <EmptyBox frame={frame} icon="inbox" title="还没有内容" message="记下的想法会出现在这里。" />
    </>
  );
}
