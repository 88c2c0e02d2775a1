import { DEVICE_OWNER, type TextOwner, useTextOwner } from "@velmora/storage";
import { useCallback, useState } from "react";
import type { Form } from "./useForm";

/**
 * For what is typed into a sheet that stays mounted: each account has a state of its own, and finds
 * it again when it returns. Whoever signs in goes on with what was typed signed out.
 */
export function useOwnState<T>(initial: T) {
  const owner = useTextOwner();
  const [first] = useState(initial);
  const [states, setStates] = useState<ReadonlyMap<TextOwner, T>>(new Map());
  const stateIn = useCallback(
    (all: ReadonlyMap<TextOwner, T>) => all.get(owner) ?? all.get(DEVICE_OWNER) ?? first,
    [owner, first],
  );
  const change = useCallback(
    (step: (state: T) => T) =>
      setStates((all) => {
        const next = step(stateIn(all));
        const replaced = all.has(owner) ? owner : DEVICE_OWNER;
        const others = [...all].filter(([other]) => other !== replaced);
        // An emptied field must not hide what is typed signed out later.
        return new Map(next === first ? others : [...others, [owner, next]]);
      }),
    [owner, first, stateIn],
  );
  return [stateIn(states), change] as const;
}

/** The same for values that change a few at a time. */
export function useOwnForm<Values extends object>(initial: Values): Form<Values> {
  const [values, change] = useOwnState(initial);
  const set = useCallback(
    (patch: Partial<Values>) => change((current) => ({ ...current, ...patch })),
    [change],
  );
  return { values, set };
}
