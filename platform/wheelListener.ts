/** One turn of a wheel, or one move of two fingers on a trackpad. */
export interface WheelStep {
  /** The pointer, from the view's top left corner. */
  x: number;
  y: number;
  /** How far the content moves. */
  dx: number;
  dy: number;
  /** The factor by which it grows about the pointer. */
  zoom: number;
}

export interface WheelListener {
  onStep(step: WheelStep): void;
  /** The wheel has come to rest. */
  onEnd(): void;
}
