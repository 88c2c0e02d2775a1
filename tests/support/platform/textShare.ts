/**
 * Records shared texts in call order and answers "shared" each time.
 */
export const sharedTexts: { title: string; message: string }[] = [];

export async function shareText(title: string, message: string): Promise<"shared" | "canceled"> {
  sharedTexts.push({ title, message });
  return "shared";
}
