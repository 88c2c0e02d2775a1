/** Desktop browsers have no share sheet; there the text goes to the clipboard. */
export async function shareText(title: string, message: string): Promise<"shared" | "canceled"> {
  try {
    await (navigator.share?.({ title, text: message }) ?? navigator.clipboard.writeText(message));
    return "shared";
  } catch (failure) {
    if (failure instanceof DOMException && failure.name === "AbortError") return "canceled";
    throw new Error("调用系统分享失败。");
  }
}
