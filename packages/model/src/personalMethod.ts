import type { MethodSkeleton } from "@velmora/format";

/** A template that the user harvested from one of their maps. */
export interface PersonalMethod extends MethodSkeleton {
  id: string;
  title: string;
  /** The one-line description. */
  promise: string;
  createdAt: string;
  updatedAt: string;
  sourceDocumentTitle: string;
}
