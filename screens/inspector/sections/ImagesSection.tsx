/*
 * Lists the pictures attached to a node, each with a preview and a way to detach it, and sets
 * where they sit and how large they are drawn. Position and size form one layout value, so each
 * chip sends both: the part it changes and the part already in force. Attaching, detaching and
 * layout are left out for read-only documents, where viewing a picture stays possible.
 */
import { DEFAULT_IMAGE_LAYOUT, type NodeImageLayout } from "@velmora/format";
import { Picture } from "@velmora/platform/Picture";
import { Chip, ChipRow, surfaces, Tappable, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { type Inspection, Section, SmallButton } from "./Section";

const POSITIONS = [
  { position: "bottom", label: "图在下方" },
  { position: "top", label: "图在上方" },
  { position: "left", label: "图在左侧" },
  { position: "right", label: "图在右侧" },
] as const;

const SIZES = [
  { size: 80, label: "小图" },
  { size: 120, label: "中图" },
  { size: 160, label: "大图" },
  { size: 200, label: "超大" },
];

interface ImagesSectionProps extends Inspection {
  onPreview: (dataUri: string) => void;
}

export function ImagesSection(props: ImagesSectionProps) {
  const { frame, node, actions, readonly, testId, send } = props;
  // A node that never had pictures may lack the list, which then reads as empty.
  const { assetIds = [] } = node;
  // A reader can neither add nor see anything here when there are no pictures, so the heading is
  // dropped too. An editor still gets it, for the sake of the attach button.
  if (readonly && assetIds.length === 0) return null;
  const attach = (
    <SmallButton
      frame={frame}
      label="+ 添加图片"
      testID={testId("jor-node-image-attach")}
      onPress={() => send(actions.attachNodeImage(node.id))}
    />
  );
  return (
    <Section frame={frame} title={`节点配图 (${assetIds.length})`} buttons={!readonly && attach}>
      {assetIds.map((assetId, index) => (
        <ImageRow key={assetId} {...props} assetId={assetId} first={index === 0} />
      ))}
      {!readonly && assetIds.length > 0 && <LayoutChips {...props} />}
    </Section>
  );
}

function ImageRow({
  frame,
  assetId,
  first,
  ...props
}: ImagesSectionProps & { assetId: string; first: boolean }) {
  // The data may not be there for an asset. The row then shows an icon and the first 18 characters
  // of the id instead of a thumbnail, but can still be detached.
  const uri = props.assetDataUris?.[assetId];
  return (
    <View style={[dialogStyles.linkRow, surfaces(frame.colors).softCard]}>
      {uri ? (
        <Tappable
          frame={frame}
          label="查看大图"
          testID={props.testId(
            first ? "jor-image-preview-open" : `jor-image-preview-open-${assetId}`,
          )}
          onPress={() => props.onPreview(uri)}
        >
          <Picture uri={uri} fit="cover" style={styles.thumbnail} />
        </Tappable>
      ) : (
        <UiIcon name="image" size={20} color={frame.colors.brand} />
      )}
      <Text numberOfLines={1} style={[frame.styles.secondary, dialogStyles.fill]}>
        {uri ? "已加载本地图片" : assetId.slice(0, 18)}
      </Text>
      {!props.readonly && (
        <SmallButton
          frame={frame}
          variant="danger"
          label="移除"
          onPress={() => props.send(props.actions.detachNodeImage(props.node.id, assetId))}
        />
      )}
    </View>
  );
}

function LayoutChips({ frame, node, actions, testId, send }: Inspection) {
  // Without a layout of its own the node shows the default, so the matching chips are selected
  // although nothing is stored.
  const { position, size } = node.imageLayout ?? DEFAULT_IMAGE_LAYOUT;
  // Null drops the node's own layout and brings back the default; the reset chip that sends it is
  // drawn only while there is one to drop.
  const setLayout = (layout: NodeImageLayout | null) =>
    send(actions.setNodeImageLayout(node.id, layout));
  // Selected when both parts match. With bottom and 120 in force, the chip for the left side
  // carries left and 120: pressing it moves the picture and keeps its size, and the chip for 120
  // stays selected in the other row.
  const chip = (label: string, layout: NodeImageLayout) => (
    <Chip
      key={label}
      frame={frame}
      label={label}
      selected={layout.position === position && layout.size === size}
      onPress={() => setLayout(layout)}
      style={dialogStyles.evenChip}
    />
  );
  return (
    <>
      <ChipRow>
        {POSITIONS.map((each) => chip(each.label, { position: each.position, size }))}
      </ChipRow>
      <ChipRow>{SIZES.map((each) => chip(each.label, { position, size: each.size }))}</ChipRow>
      {node.imageLayout && (
        <Chip
          frame={frame}
          label="恢复默认"
          testID={testId("jor-image-layout-reset")}
          onPress={() => setLayout(null)}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({ thumbnail: { width: 52, height: 38, borderRadius: 6 } });
