/*
 * Holds what the user does to a draft under review and derives from it what the screen shows. The
 * corrections and the omissions are kept apart from the draft: the first are merged into a preview
 * document, the second resolved into the set of topics to keep. Selecting a topic also picks the
 * photo it came from. At the end, choices condenses everything into the value that the apply
 * action takes.
 */
import type { PhotoReview, PhotoReviewChoices } from "@velmora/model";
import { useForm, useKeyboardVisible } from "@velmora/ui";
import { useEffect, useMemo } from "react";
import {
  buildPhotoPreviewDocument,
  overrideKey,
  parseBlockIndex,
  resolvePhotoNodeInclusion,
  toggleExclusion,
} from "./previewDocument";

interface ReviewState {
  paneSize: "default" | "collapsed" | "expanded";
  /**
   * May be -1, which stands for a photo that could not be loaded.
   */
  photoIndex: number;
  zoom: number;
  previewMode: "outline" | "map";
  /**
   * Keyed by node id and field, as in "a:title". An empty text is a correction too.
   */
  overrides: Record<string, string>;
  /**
   * Holds just the topics that were switched off themselves. Their descendants are worked out from
   * the tree.
   */
  excluded: ReadonlySet<string>;
  collapsedIds: ReadonlySet<string>;
  /**
   * Null until the first selection, and read as the root.
   */
  selectedId: string | null;
  fineTuning: boolean;
  occlusionCursor: number;
}

const INITIAL: ReviewState = {
  paneSize: "default",
  photoIndex: 0,
  zoom: 1,
  previewMode: "outline",
  overrides: {},
  excluded: new Set(),
  collapsedIds: new Set(),
  selectedId: null,
  fineTuning: false,
  occlusionCursor: 0,
};

/** What the user makes of one draft. None of it leaves the screen before the draft is applied. */
export function useReview({ draft, photos }: PhotoReview) {
  // The sets in INITIAL are shared by all mounts, so changes must build new sets and never alter
  // these.
  const { values, set } = useForm(INITIAL);
  const { paneSize, overrides, excluded, collapsedIds, occlusionCursor } = values;
  const nodes = useMemo(() => draft.previewNodes ?? [], [draft]);
  const included = useMemo(() => resolvePhotoNodeInclusion(nodes, excluded), [nodes, excluded]);
  const { document, occludedIds } = useMemo(
    () => buildPhotoPreviewDocument(draft, overrides),
    [draft, overrides],
  );
  // Falls back to the document's root, so there is a topic to correct from the start.
  const selectedId = values.selectedId ?? document.rootId;
  const evidenceOf = (nodeId: string) => nodes.find(({ id }) => id === nodeId)?.evidence?.[0];

  const keyboardVisible = useKeyboardVisible();
  useEffect(() => {
    // Makes room for typing. The pane does not open again by itself when the keyboard goes.
    if (keyboardVisible && paneSize !== "collapsed") set({ paneSize: "collapsed" });
  }, [keyboardVisible, paneSize, set]);

  function select(nodeId: string): void {
    // Undefined means that the topic names no photo, and the current one stays. A result of -1 is
    // passed on, so that the pane reports the missing photo and does not show a wrong one.
    const photoIndex = parseBlockIndex(evidenceOf(nodeId)?.blockId, photos);
    set({ selectedId: nodeId, photoIndex: photoIndex ?? values.photoIndex });
  }

  return {
    ...values,
    set,
    photos,
    document,
    included,
    occludedCount: occludedIds.length,
    selectedId,
    selected: document.nodes.find(({ id }) => id === selectedId),
    evidence: evidenceOf(selectedId),
    select,

    jumpToOccluded(): void {
      // Corrections can shorten the list after the cursor was stored, so it is wrapped before use:
      // a cursor of 2 with two marks left starts again at 0.
      const position = occlusionCursor % occludedIds.length;
      select(occludedIds[position] ?? selectedId);
      set({
        occlusionCursor: (position + 1) % occludedIds.length,
        paneSize: paneSize === "collapsed" ? "default" : paneSize,
      });
    },

    toggleCollapsed(nodeId: string): void {
      const next = new Set(collapsedIds);
      // delete returns false if the id was not in the set, and only then is it added.
      if (!next.delete(nodeId)) next.add(nodeId);
      set({ collapsedIds: next });
    },

    toggleIncluded: (nodeId: string) => set({ excluded: toggleExclusion(nodes, excluded, nodeId) }),

    correctSelected: (field: "title" | "notes", text: string) =>
      set({ overrides: { ...overrides, [overrideKey(selectedId, field)]: text } }),

    // Undefined stands for no corrections or no omissions. With topic a of a tree left out,
    // selectedNodeIds lists the remaining ids in the draft's order, the root among them.
    choices: (attachReferencePhotos: boolean): PhotoReviewChoices => ({
      attachReferencePhotos,
      fieldOverrides: Object.keys(overrides).length > 0 ? overrides : undefined,
      selectedNodeIds: excluded.size > 0 ? [...included] : undefined,
    }),
  };
}

export type Review = ReturnType<typeof useReview>;
