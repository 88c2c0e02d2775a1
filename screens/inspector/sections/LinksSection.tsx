import type { DocumentNode, NodeLink } from "@velmora/format";
import {
  font,
  openLink,
  type PresentationFrame,
  surfaces,
  Tappable,
  TextField,
  useForm,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { FieldWithButton } from "../../dialogs/FieldWithButton";
import { useOpenForm } from "../../dialogs/useOpenForm";
import { linkFrom } from "../topicEdits";
import { type Inspection, Section, SmallButton } from "./Section";

const EMPTY_LINK_FORM = { address: "", title: "", topicId: "" };

/** The link being typed. It outlasts a change of topic, but only its button adds it to another one. */
export function useNewLink({ node, document, actions, readonly, send, fieldDrafts }: Inspection) {
  const { values, set } = useForm(EMPTY_LINK_FORM);
  const link = linkFrom(values.address, values.title);
  const typedFor = document.nodes.find(({ id }) => id === values.topicId);
  const clear = () => set(EMPTY_LINK_FORM);

  async function addTo({ id, links = [] }: DocumentNode): Promise<boolean> {
    if (!link) return true;
    // After a write that failed, the topic has it already.
    const isThere = links.some(({ href, label }) => href === link.href && label === link.label);
    const added = await send(actions.setNodeLinks(id, isThere ? links : [...links, link]));
    if (added) clear();
    return added;
  }

  const isFilled = link !== undefined;
  useOpenForm(fieldDrafts, {
    isFilled: !readonly && isFilled && typedFor !== undefined,
    submit: () => addTo(typedFor ?? node),
    clear,
  });
  const type = (typed: { address: string } | { title: string }) =>
    set({ ...typed, topicId: node.id });
  return { ...values, type, add: () => addTo(node), isFilled };
}

export function LinksSection({
  frame,
  node,
  actions,
  readonly,
  testId,
  send,
  newLink,
}: Inspection & { newLink: ReturnType<typeof useNewLink> }) {
  const { links = [] } = node;
  const setLinks = (next: NodeLink[]) => send(actions.setNodeLinks(node.id, next));

  return (
    <Section frame={frame} title={`外部链接 (${links.length})`}>
      {links.map((link, index) => (
        <View key={index} style={[dialogStyles.linkRow, surfaces(frame.colors).softCard]}>
          <LinkText frame={frame} link={link} />
          {!readonly && (
            <SmallButton
              frame={frame}
              variant="danger"
              label="移除"
              accessibilityLabel="移除链接"
              onPress={() => setLinks(links.filter((_, other) => other !== index))}
            />
          )}
        </View>
      ))}
      {!readonly && (
        <FieldWithButton
          frame={frame}
          testID={testId("jor-node-link-href")}
          placeholder="https://... 或 mailto:..."
          inputMode="url"
          autoCapitalize="none"
          autoCorrect={false}
          value={newLink.address}
          onChangeText={(address) => newLink.type({ address })}
          button={{ label: "添加链接", testID: testId("jor-node-link-add"), onPress: newLink.add }}
        />
      )}
      {!readonly && newLink.isFilled && (
        <TextField
          frame={frame}
          placeholder="链接显示标题（可选）"
          returnKeyType="done"
          value={newLink.title}
          onChangeText={(title) => newLink.type({ title })}
          onSubmitEditing={newLink.add}
        />
      )}
    </Section>
  );
}

function LinkText({ frame, link: { href, label } }: { frame: PresentationFrame; link: NodeLink }) {
  return (
    <Tappable frame={frame} role="link" onPress={() => openLink(href)} style={dialogStyles.fill}>
      <Text numberOfLines={1} style={[styles.name, { color: frame.colors.brand }]}>
        {label || href}
      </Text>
      {label ? (
        <Text numberOfLines={1} style={frame.styles.caption}>
          {href}
        </Text>
      ) : null}
    </Tappable>
  );
}

const styles = StyleSheet.create({ name: font(14, 20, "600") });
