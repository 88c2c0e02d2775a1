import type { Outcome } from "@velmora/model";
import { type PresentationFrame, SectionLabel, SheetButton } from "@velmora/ui";
import type { ComponentProps, ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import type { ExtrasInputs } from "../inspectorProps";
import type { TestId } from "../testIds";

/** What every section of the inspector is given. */
export interface Inspection extends ExtrasInputs {
  testId: TestId;
  /** Follows an operation to its end, shows its failure, and tells whether it worked. */
  send: (outcome: Outcome) => Promise<boolean>;
  showError: (message: string) => void;
  /** For whatever leaves the inspector: goes on only once the title and the note are saved. */
  commitFirst: (proceed: () => unknown) => Promise<void>;
}

interface SectionProps {
  frame: PresentationFrame;
  title: string;
  /** Stand at the end of the heading. */
  buttons?: ReactNode;
  testID?: string;
  children?: ReactNode;
}

export function Section({ frame, title, buttons, testID, children }: SectionProps) {
  return (
    <View testID={testID} style={dialogStyles.inspectorBlock}>
      <View style={styles.heading}>
        <View style={styles.title}>
          <SectionLabel frame={frame}>{title}</SectionLabel>
        </View>
        {buttons}
      </View>
      {children}
    </View>
  );
}

export function SmallButton({ style, ...button }: ComponentProps<typeof SheetButton>) {
  return <SheetButton {...button} small style={[styles.button, style]} />;
}

const styles = StyleSheet.create({
  heading: { flexDirection: "row", alignItems: "center", gap: 6 },
  title: { flex: 1 },
  button: { minHeight: 32, paddingHorizontal: 10 },
});
