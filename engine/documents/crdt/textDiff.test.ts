/*
 * Checks the splices by drawing them into the old text, so that one marked string gives both texts
 * and the edit expected between them.
 */
import { expect, test } from "vitest";
import { seededRandom } from "@/tests/support/random";
import { diffTexts } from "./textDiff";

/** The old text with each splice shown as [removed|added]. */
function marked(before: string, after: string): string {
  // Goes from the last splice to the first, so that the indices of those still to be drawn hold.
  return diffTexts(before, after, () => false).reduceRight(
    (shown, { start, end, text }) =>
      `${shown.slice(0, start)}[${before.slice(start, end)}|${text}]${shown.slice(end)}`,
    before,
  );
}

const side = (edit: string, which: "$1" | "$2") => edit.replace(/\[(.*?)\|(.*?)\]/gs, which);

test.each([
  "周[五|一]发布",
  "[周五发布|改为下周一内部发布]",
  "[|周一开会，]周五发布",
  "[|周一开会，]周五发布[|，然后再发布]",
  "先评审。[周五发布。|]周五复盘。",
  "周五发布。[|我们周五发布。]再评审。",
  "[🌊|🌋]海边",
  "例\n[|```js\nb\n```\n]```js\na\n```",
])("finds the edit that a person made: %s", (edit) => {
  expect(marked(side(edit, "$1"), side(edit, "$2"))).toBe(edit);
});

test("the splices always lead to the new text, and keep surrogate pairs whole", () => {
  const random = seededRandom(1);
  // 🌊 and 🌋 share the first half of their surrogate pairs, so comparing single units could cut
  // between the halves.
  const some = (most: number) =>
    Array.from({ length: random.int(0, most) }, () => random.pick([..."a周。🌊🌋🐊"]));
  for (let run = 0; run < 3000; run++) {
    // Every hundredth run may start with up to 900 characters, as large areas are searched for
    // sure matches only.
    const characters = some(run % 100 ? 12 : 900);
    const before = characters.join("");
    for (let edits = random.int(1, 3); edits > 0; edits--) {
      characters.splice(random.int(0, characters.length), random.int(0, 3), ...some(3));
    }
    const edit = marked(before, characters.join(""));
    // A cut pair would leave a lone half beside a bracket, which \p{Cs} matches.
    expect([side(edit, "$2"), /\p{Cs}/u.test(edit)]).toEqual([characters.join(""), false]);
  }
});
