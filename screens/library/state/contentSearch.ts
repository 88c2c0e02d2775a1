/*
 * Debounces a content search and publishes its progress as partial state changes. Each request
 * cancels the waiting timer and takes a new number. Blank text resets the state at once; other
 * text marks the search as running and is searched for after the pause. A failed search becomes an
 * answer with an error text, so both outcomes are published the same way.
 */
import type { ContentSearchHit } from "@velmora/format";
import type { ContentSearchResult } from "@velmora/model";

export interface ContentSearchState {
  contentHits: readonly ContentSearchHit[];
  /** Waiting for a pause in the typing, or for the answer. The earlier hits stay meanwhile. */
  contentSearching: boolean;
  contentTruncated: boolean;
  contentSearchError: string;
}

export const NO_CONTENT_SEARCH: ContentSearchState = {
  contentHits: [],
  contentSearching: false,
  contentTruncated: false,
  contentSearchError: "",
};

const TYPING_PAUSE_MS = 140;

/** Searches after a pause, and publishes only the answer to the newest request. */
export function createContentSearch(
  search: (query: string) => Promise<ContentSearchResult>,
  publish: (change: Partial<ContentSearchState>) => void,
) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let newest = 0;

  async function answerTo(query: string): Promise<ContentSearchState> {
    try {
      const { hits, truncated } = await search(query);
      return { ...NO_CONTENT_SEARCH, contentHits: hits, contentTruncated: truncated };
    } catch (error) {
      const contentSearchError =
        error instanceof Error ? error.message : "检索本机节点内容时未完成，请重试。";
      return { ...NO_CONTENT_SEARCH, contentSearchError };
    }
  }

  return function request(text: string): void {
    clearTimeout(timer);
    // Counted even for blank text, so that clearing the field also outdates a search already under
    // way, which `clearTimeout` cannot stop.
    const own = ++newest;
    const query = text.trim();
    if (!query) {
      publish(NO_CONTENT_SEARCH);
      return;
    }
    publish({ contentSearching: true, contentSearchError: "" });
    timer = setTimeout(async () => {
      const answer = await answerTo(query);
      // With requests 1 and 2 both sent, `newest` is 2, so a late answer to 1 is dropped.
      if (own === newest) publish(answer);
    }, TYPING_PAUSE_MS);
  };
}
