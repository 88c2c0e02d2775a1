import { memo, type ReactNode, useEffect, useState } from "react";

/** Longer than anything takes to leave. Until it has, its fields may still save what they hold. */
const LEAVING_MS = 500;

interface FrozenProps {
  when: boolean;
  children: ReactNode;
}

const Content = memo(
  ({ children }: FrozenProps) => children,
  (_, next) => next.when,
);

/** For what is closed: once it has left, it gets no new properties until it opens again. */
export function Frozen({ when, children }: FrozenProps) {
  const [hasLeft, setHasLeft] = useState(when);
  if (hasLeft && !when) setHasLeft(false);
  useEffect(() => {
    if (!when || hasLeft) return;
    const timer = setTimeout(() => setHasLeft(true), LEAVING_MS);
    return () => clearTimeout(timer);
  }, [when, hasLeft]);
  return <Content when={when && hasLeft}>{children}</Content>;
}
