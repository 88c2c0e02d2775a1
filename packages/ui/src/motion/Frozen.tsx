import { memo, type ReactNode } from "react";

interface FrozenProps {
  when: boolean;
  children: ReactNode;
}

/**
 * For what is closed: its content is drawn once more as it closes, and then gets no new properties
 * until it opens again.
 */
export const Frozen = memo(
  function Frozen({ children }: FrozenProps) {
    return children;
  },
  (before, next) => before.when && next.when,
);
