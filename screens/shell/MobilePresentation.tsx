import type { AppActions, AppModel } from "@velmora/model";
import { ActionGroup, TextButton, usePresentationFrame } from "@velmora/ui";
import { ScrollView, Text, View } from "react-native";
import { SafeAreaView } from "react-native-safe-area-context";

export interface MobilePresentationProps {
  model: AppModel;
  actions: AppActions;
  qaGestureProbe: boolean;
}

/** Lists the device's documents. */
export function MobilePresentation({ model, actions }: MobilePresentationProps) {
  const { frame } = usePresentationFrame();
  const { styles } = frame;
  const items = model.entries.map(({ id, title, nodeCount }) => ({
    id: `jor-document-${id}`,
    label: title,
    icon: id === model.document?.id ? ("check" as const) : ("map" as const),
    hint: nodeCount === undefined ? undefined : `${nodeCount} 个主题`,
    onPress: () => void actions.openDocument(id),
  }));

  return (
    <SafeAreaView style={styles.screen}>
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
        {model.libraryPhase === "error" && (
          <View style={styles.notice}>
            <Text style={styles.errorText}>{model.libraryError}</Text>
            <TextButton
              frame={frame}
              label="重试"
              testID="jor-library-retry"
              onPress={() => void actions.retry()}
            />
          </View>
        )}
        <ActionGroup items={items} frame={frame} disabled={model.busy} />
      </ScrollView>
    </SafeAreaView>
  );
}
