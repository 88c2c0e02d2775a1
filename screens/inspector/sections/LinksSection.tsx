import type { NodeLink } from "@velmora/format";
import type { Form } from "@velmora/ui";
import { font, openLink, type PresentationFrame, surfaces, Tappable, TextField } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { FieldWithButton } from "../../dialogs/FieldWithButton";
import { linkFrom } from "../topicEdits";
import { type Inspection, Section, SmallButton } from "./Section";

export const EMPTY_LINK_FORM = { address: "", title: "" };

export function LinksSection({
  frame,
  node,
  actions,
  readonly,
  testId,
  send,
  form,
}: Inspection & { form: Form<typeof EMPTY_LINK_FORM> }) {
  const { links = [] } = node;
  const { address, title } = form.values;
  const typedLink = linkFrom(address, title);
  const setLinks = (next: NodeLink[]) => send(actions.setNodeLinks(node.id, next));

  async function addLink() {
    if (typedLink && (await setLinks([...links, typedLink]))) form.set(EMPTY_LINK_FORM);
  }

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
          value={address}
          onChangeText={(text) => form.set({ address: text })}
          button={{ label: "添加链接", testID: testId("jor-node-link-add"), onPress: addLink }}
        />
      )}
      {!readonly && typedLink && (
        <TextField
          frame={frame}
          placeholder="链接显示标题（可选）"
          returnKeyType="done"
          value={title}
          onChangeText={(text) => form.set({ title: text })}
          onSubmitEditing={addLink}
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
