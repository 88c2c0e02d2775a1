import type { WheelListener, WheelStep } from "./wheelListener";

export const hasUIThread = false;

/** A browser scrolls a box with hidden overflow to show a focused input; it cannot a clipped one. */
export const clippedView = { overflow: "clip", minWidth: 0, minHeight: 0 };

/** A wheel reports no end: a pause this long stands for one. */
const REST_MS = 120;
const LINE_HEIGHT = 16;
const ZOOM_PER_PIXEL = 0.01;
/** A notch of a mouse wheel is worth many steps of a pinch, and would zoom too far at once. */
const MAX_ZOOM_PIXELS = 22;

function stepOf(event: WheelEvent, box: DOMRect): WheelStep {
  const unit = [1, LINE_HEIGHT, box.height][event.deltaMode] ?? 1;
  const [dx, dy] = [-event.deltaX * unit, -event.deltaY * unit];
  const pointer = { x: event.clientX - box.left, y: event.clientY - box.top };
  // Browsers report a trackpad pinch as a wheel turned with the control key held.
  if (event.ctrlKey || event.metaKey) {
    const pixels = Math.max(-MAX_ZOOM_PIXELS, Math.min(MAX_ZOOM_PIXELS, dy));
    return { ...pointer, dx: 0, dy: 0, zoom: Math.exp(pixels * ZOOM_PER_PIXEL) };
  }
  const sideways = event.shiftKey && dx === 0;
  return { ...pointer, dx: sideways ? dy : dx, dy: sideways ? 0 : dy, zoom: 1 };
}

/** After a quick pan that a browser takes for its own scrolling, it swallows taps for a second. */
const keepFromPage = (event: TouchEvent) => {
  if (event.cancelable) event.preventDefault();
};

/** Hands the wheel and the trackpad to the listener in place of the page, which gets no pan either. */
export function subscribeWheel(view: unknown, listener: WheelListener): () => void {
  if (!(view instanceof HTMLElement)) return () => {};
  let rest: ReturnType<typeof setTimeout> | undefined;
  const onWheel = (event: WheelEvent) => {
    event.preventDefault();
    listener.onStep(stepOf(event, view.getBoundingClientRect()));
    clearTimeout(rest);
    rest = setTimeout(listener.onEnd, REST_MS);
  };
  view.addEventListener("wheel", onWheel, { passive: false });
  view.addEventListener("touchmove", keepFromPage, { passive: false });
  return () => {
    view.removeEventListener("wheel", onWheel);
    view.removeEventListener("touchmove", keepFromPage);
    clearTimeout(rest);
  };
}

/**
 * The plain role makes a button element, which may hold no input and no other button. A list of
 * roles leaves the element a box, and browsers go by its first entry.
 */
export const holderRole = "button group";

const HOLDER = `[role="${holderRole}"]`;
/** A finger down for longer has picked the topic up, or opened its menu. */
const HOLD_MS = 240;

interface Press {
  event: PointerEvent;
  topic: Element | null;
}
/** The latest ones. A page that is busy hears of the next finger before it hears of a tap. */
let presses: Press[] = [];

function tap(target: Element, { clientX, clientY }: PointerEvent) {
  const finger = new Touch({ identifier: 0, target, clientX, clientY });
  const options = { bubbles: true, cancelable: true, changedTouches: [finger] };
  target.dispatchEvent(new TouchEvent("touchstart", { ...options, touches: [finger] }));
  target.dispatchEvent(new TouchEvent("touchend", options));
  target.dispatchEvent(new MouseEvent("click", { ...options, clientX, clientY }));
}

/** Who lets go of a held topic means nothing that has appeared under the finger meanwhile. */
const endsHold = ({ event, topic }: Press, { target, timeStamp }: PointerEvent) =>
  topic !== null && timeStamp - event.timeStamp > HOLD_MS && !topic.contains(target as Node);

/**
 * A browser gives a finger's tap to the innermost control near it. For the title of a topic, that
 * can be the note beneath it, or a bar beside the topic. The tap goes to what the finger touched.
 */
function tapWhatWasTouched(event: MouseEvent) {
  const isFinger = event instanceof PointerEvent && event.pointerType === "touch";
  if (!isFinger || !event.isTrusted) return;
  const press = presses.find((press) => press.event.pointerId === event.pointerId);
  if (!press) return;
  if (endsHold(press, event)) return event.stopPropagation();
  const touched = document.elementFromPoint(press.event.clientX, press.event.clientY);
  if (!touched?.closest(HOLDER) || touched === event.target) return;
  event.stopPropagation();
  tap(touched, press.event);
}

const notePress = (event: PointerEvent) => {
  const topic = event.target instanceof Element ? event.target.closest(HOLDER) : null;
  presses = [{ event, topic }, ...presses.slice(0, 3)];
};
addEventListener("pointerdown", notePress, true);
addEventListener("click", tapWhatWasTouched, true);
