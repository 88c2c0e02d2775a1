/*
 * Shows a node's external links, removes them, and takes in a new one. The form for the new link
 * is a hook of its own, whose result is handed to the section as a prop, so the typed text does
 * not live in the section. Adding and removing both write the node's complete list of links, never
 * a single entry.
 */
import type { NodeLink } from "@velmora/format";
import { font, openLink, type PresentationFrame, surfaces, Tappable, TextField } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { FieldWithButton } from "../../dialogs/FieldWithButton";
import { linkFrom } from "../topicEdits";
import { type Inspection, Section, SmallButton } from "./Section";
import { useTopicForm } from "./useTopicForm";

const EMPTY_LINK_FORM = { address: "", title: "" };

/** The link being typed. */
export function useNewLink(inspection: Inspection) {
  const { document, actions, send } = inspection;
  // The form passes a topic id to its callbacks, and the topic is looked up by that id instead of
  // being taken from the inspected node, so a link goes to the topic it was typed for.
  const topicOf = (topicId: string) => document.nodes.find(({ id }) => id === topicId);
  const form = useTopicForm(inspection, {
    empty: EMPTY_LINK_FORM,
    kept: { kind: "link", field: "address" },
    // Needs both an address that makes a link and a topic that is still in the document.
    isFilled: ({ address, title }, topicId) =>
      linkFrom(address, title) !== undefined && topicOf(topicId) !== undefined,
    async submit({ address, title }, topicId) {
      const link = linkFrom(address, title);
      // Text that makes no link leaves nothing to write, which counts as success.
      if (!link) return true;
      const { links = [] } = topicOf(topicId) ?? {};
      // After a write that failed, the topic has it already.
      const isThere = links.some(({ href, label }) => href === link.href && label === link.label);
      // The list is sent even when the link is there already, so the answer still comes from a
      // write. With A stored and A typed again, the list sent is A and not A, A. The same address
      // under another title counts as a different link.
      return send(actions.setNodeLinks(topicId, isThere ? links : [...links, link]));
    },
  });
  // Here isFilled is a plain boolean for what is typed now. It makes the title field appear as
  // soon as the address gives a link.
  return { ...form, isFilled: linkFrom(form.values.address, form.values.title) !== undefined };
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
  // Replaces the whole list, so a removal sends the links that remain. They are picked by
  // position: taking away the second of three sends the first and third, even if two of them are
  // equal.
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
          value={newLink.values.address}
          onChangeText={(address) => newLink.set({ address })}
          button={{ label: "添加链接", testID: testId("jor-node-link-add"), onPress: newLink.send }}
        />
      )}
      {!readonly && newLink.isFilled && (
        <TextField
          frame={frame}
          placeholder="链接显示标题（可选）"
          returnKeyType="done"
          value={newLink.values.title}
          onChangeText={(title) => newLink.set({ title })}
          onSubmitEditing={newLink.send}
        />
      )}
    </Section>
  );
}

/**
 * The label is the main line with the address beneath it. Without a label, or with an empty one,
 * the address moves up and the second line is dropped.
 */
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
