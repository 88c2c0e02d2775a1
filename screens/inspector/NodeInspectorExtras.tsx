/*
 * Chooses the sections for the active tab and gives them one shared inspection: the inputs plus
 * ways to send a change and to save the draft first. State that must outlive a section is held
 * here and passed down, because a section unmounts when its tab is left. The image preview is also
 * drawn here, outside the tabs, and opens from the images section.
 */
import type { Outcome } from "@velmora/model";
import { memo, useState } from "react";
import { View } from "react-native";
import { dialogStyles } from "../dialogs/dialogStyles";
import { ImageLightbox } from "./ImageLightbox";
import type { ExtrasInputs, InspectorTab } from "./inspectorProps";
import { AppearanceSection } from "./sections/AppearanceSection";
import { BranchStructureSection } from "./sections/BranchStructureSection";
import { GroupsSection } from "./sections/GroupsSection";
import { ImagesSection } from "./sections/ImagesSection";
import { LinksSection, useNewLink } from "./sections/LinksSection";
import { NoteFormatSection } from "./sections/NoteFormatSection";
import { AiProvenance, ImportMarkers, ReadOnlyNotice } from "./sections/notices";
import { PositionSection } from "./sections/PositionSection";
import { RelationsSection } from "./sections/RelationsSection";
import { useNewRelation, useRelationLabel } from "./sections/relationForm";
import type { Inspection } from "./sections/Section";
import { StagePrivacySection, useSpeakerNote } from "./sections/StagePrivacySection";
import { testIds } from "./testIds";

interface NodeInspectorExtrasProps extends ExtrasInputs {
  activeTab: InspectorTab;
  showError: (message: string) => void;
  report: (outcome: Outcome) => Promise<boolean>;
}

/** The sections of the chosen tab. Their forms are kept here, so they outlast a change of tab. */
export const NodeInspectorExtras = memo(function NodeInspectorExtras({
  activeTab,
  report,
  ...inputs
}: NodeInspectorExtrasProps) {
  // Affects the style tab alone here: a read-only document shows its relations and a notice in
  // place of the editing sections. The other tabs pass the flag on with the inspection.
  const { readonly } = inputs;
  // Built anew in each render, so the closures see the current inputs.
  const inspection: Inspection = {
    ...inputs,
    testId: testIds(inputs.suppressTestIds),
    // Clears the message of an earlier attempt first, so that an old error does not stand beside a
    // change that works.
    send(outcome) {
      inputs.showError("");
      return report(outcome);
    },
    // Goes on only when the commit resolves to true. On false, proceed is not called and the sheet
    // stays as it is.
    async commitFirst(proceed) {
      if (await inputs.onCommitBeforeAction()) proceed();
    },
  };
  // This hook and those below run whatever the tab is, as React needs the same hooks in each
  // render.
  const newLink = useNewLink(inspection);
  const relations = {
    newRelation: useNewRelation(inspection),
    relationLabel: useRelationLabel(inspection),
  };
  const speakerNote = useSpeakerNote(inspection);
  // Closing changes visible and keeps uri, so the lightbox does not lose its picture while it goes
  // away.
  const [preview, setPreview] = useState({ uri: "", visible: false });

  return (
    <View style={dialogStyles.inspectorWrap}>
      {activeTab === "content" && (
        <>
          <AiProvenance {...inspection} />
          <NoteFormatSection {...inspection} />
          <LinksSection {...inspection} newLink={newLink} />
          <ImagesSection {...inspection} onPreview={(uri) => setPreview({ uri, visible: true })} />
          <ImportMarkers {...inspection} />
        </>
      )}
      {activeTab === "style" && readonly && (
        <>
          <RelationsSection {...inspection} {...relations} />
          <ReadOnlyNotice {...inspection} />
        </>
      )}
      {activeTab === "style" && !readonly && (
        <>
          <AppearanceSection {...inspection} />
          <RelationsSection {...inspection} {...relations} />
          <BranchStructureSection {...inspection} />
          <GroupsSection {...inspection} />
          <PositionSection {...inspection} />
        </>
      )}
      {activeTab === "stage" && <StagePrivacySection {...inspection} note={speakerNote} />}
      <ImageLightbox
        {...preview}
        testId={inspection.testId}
        onClose={() => setPreview({ ...preview, visible: false })}
      />
    </View>
  );
});
