import { ActionGroup, TextButton, touches } from "@velmora/ui";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { SafeAreaView } from "react-native-safe-area-context";
import type { HostedProps } from "./useShell";

function DocumentList({ model, actions, frame }: HostedProps) {
  const { styles } = frame;
  const items = model.entries.map(({ id, title, nodeCount }) => ({
    id: `jor-document-${id}`,
    label: title,
    icon: "map" as const,
    hint: nodeCount === undefined ? undefined : `${nodeCount} 个主题`,
    onPress: () => void actions.openDocument(id),
  }));
  return (
    <>
      <View style={styles.libraryHeader}>
        <Text style={[styles.libraryHeading, styles.flex]}>澜栖脑图</Text>
        <TextButton
          primary
          frame={frame}
          label="新建脑图"
          testID="jor-create-document"
          disabled={model.busy}
          onPress={() => void actions.createDocument()}
        />
      </View>
      <ScrollView contentContainerStyle={styles.libraryList}>
        <ActionGroup items={items} frame={frame} disabled={model.busy} />
      </ScrollView>
    </>
  );
}

export function LibraryRoute({ inert, ...props }: HostedProps & { inert?: boolean }) {
  const { state, frame } = props;
  return (
    <SafeAreaView
      edges={["top", "left", "right"]}
      style={[frame.styles.screen, inert && touches.none]}
    >
      {state.libraryNotice !== "" && (
        <View testID="jor-library-notice" style={[frame.styles.notice, own.notice]}>
          <Text role="alert" style={frame.styles.errorText}>
            {state.libraryNotice}
          </Text>
        </View>
      )}
      <DocumentList {...props} />
    </SafeAreaView>
  );
}

const own = StyleSheet.create({ notice: { marginHorizontal: 16, marginTop: 8 } });
