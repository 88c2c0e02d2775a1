import type { StageVote } from "@/cloud/service/stage/cast";

// Questions and votes, which the presenter and the audience list alike: the newest first.

type Listed = { id: string };

/** For the answer to a submission: the socket may have brought it already, and a later state of it. */
export function withNewItem<Item extends Listed>(list: Item[], item: Item): Item[] {
  return list.some(({ id }) => id === item.id) ? list : [item, ...list];
}

export function withItem<Item extends Listed>(list: Item[], item: Item): Item[] {
  return withNewItem(list, item).map((listed) => (listed.id === item.id ? item : listed));
}

export function tallyOf({ options, counts }: StageVote) {
  const total = counts.reduce((sum, count) => sum + count, 0);
  return options.map((option, index) => {
    const count = counts[index] ?? 0;
    const percent = total > 0 ? Math.round((count * 100) / total) : 0;
    return { index, option, percent, result: `${count} 票 (${percent}%)` };
  });
}

export type OptionTally = ReturnType<typeof tallyOf>[number];

export function readVoteForm(promptText: string, optionsText: string) {
  const prompt = promptText.trim();
  const options = optionsText
    .split(/[\n,，]/)
    .map((option) => option.trim())
    .filter(Boolean);
  if (!prompt) return { error: "请填写投票题目。" };
  if (options.length < 2 || options.length > 6)
    return { error: "请提供 2 到 6 个非空选项（每行一项）。" };
  return { prompt, options };
}
