import type { InputSession } from "./inputSession";

const MAX_TYPED_TEXTS = 32;

/** Tells the owner's echo of typed text, which may come late, from a text that the owner set. */
export function createTypedHistory(session: InputSession, initial: string) {
  let typed: string[] = [];
  let lastSeen = initial;
  return {
    add(text: string) {
      typed = [...typed, text].slice(-MAX_TYPED_TEXTS);
    },
    clear() {
      typed = [];
    },
    reconcile(value: string) {
      if (value === lastSeen) return session.sync(value);
      lastSeen = value;
      const position = typed.indexOf(value);
      typed = position < 0 ? [] : typed.slice(position + 1);
      return position < 0 ? session.externalSync(value) : session.sync(value);
    },
  };
}
