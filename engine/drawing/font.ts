import { base64ToBytes, TessunError } from "@velmora/format";
import { gunzipSync } from "fflate";

/** The font travels with the request, so that the page need not carry its megabytes. */
export function unpackFont(fontGzBase64: string | undefined) {
  try {
    return new Uint8Array(gunzipSync(base64ToBytes(fontGzBase64 ?? "")));
  } catch {
    throw new TessunError("COMMAND_REJECTED", "导出所需的中文字体未能加载，请重试。");
  }
}
