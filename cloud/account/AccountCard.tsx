/*
 * Shows the signed-in account: its id, service address and credits, an invite card to pass on, the
 * state of automatic sync, and buttons for a catalog check and the password form. The check goes
 * through the sheet's shared runner, whose busy flag disables both buttons, and its outcome is
 * told through the sheet's messages. The password form is not drawn here; the button only flips
 * the flag that opens it.
 */
import { shareText } from "@velmora/platform/textShare";
import {
  ButtonRow,
  Card,
  Description,
  font,
  perPalette,
  SectionLabel,
  SheetButton,
  surfaces,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { serializeInviteContactCard } from "../inviteContactCard";
import type { AccountCardProps } from "./useSignedInForms";
import { describeAutomaticSync, describeCredits } from "./wording";

const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    invite: { ...surfaces(colors).inset, borderRadius: 10, padding: 12, gap: 8 },
    cardText: { ...font(11, 16), fontFamily: "monospace", color: colors.textSecondary },
  }),
);

function InviteBox({ sheet: { frame, messages }, account }: AccountCardProps) {
  const styles = stylesOf(frame.colors);
  // Serialized once per render, so the text on screen and the text shared are the same string.
  const card = serializeInviteContactCard(account);
  // A rejected share is turned into a notice that points to the selectable text above, so the card
  // can still be copied by hand.
  const share = () =>
    shareText("协作邀请卡片", card).catch(() =>
      messages.setNotice("邀请卡片内容已显示在上方，可长按全选复制。"),
    );
  return (
    <View style={styles.invite}>
      <SectionLabel frame={frame}>协作邀请卡片（发给协作者快速填表）</SectionLabel>
      <Text selectable testID="jor-account-invite-card" style={styles.cardText}>
        {card}
      </Text>
      <SheetButton
        small
        frame={frame}
        icon="share"
        testID="jor-account-share-invite-card"
        label="分享 / 复制邀请卡片"
        onPress={share}
      />
    </View>
  );
}

export function AccountCard(props: AccountCardProps) {
  const { sheet, account, form } = props;
  const { frame, model, actions, runner, messages } = sheet;
  const sync = describeAutomaticSync(model);

  // The notice appears only when the runner hands back a truthy result, so a check that yields
  // none does not claim success.
  async function checkCatalog(): Promise<void> {
    const checked = await runner.runOp(actions.refreshCloudCatalog);
    if (checked) messages.setNotice("已与云端核对最新状态。");
  }

  return (
    <Card frame={frame} icon="account" title={account.email}>
      <View>
        <Description frame={frame}>账户 ID：{account.accountId}</Description>
        <Description frame={frame}>
          服务地址：{account.apiBase}
          {describeCredits(model.aiState)}
        </Description>
      </View>
      <InviteBox {...props} />
      <Description frame={frame} tone={sync.tone}>
        {sync.text}
      </Description>
      <ButtonRow>
        <SheetButton
          grow
          frame={frame}
          testID="jor-cloud-refresh"
          label="同步核对"
          disabled={runner.busy}
          onPress={checkCatalog}
        />
        <SheetButton
          grow
          frame={frame}
          testID="jor-cloud-toggle-pwd"
          label="修改密码"
          disabled={runner.busy}
          onPress={() => form.set({ passwordFormOpen: !form.values.passwordFormOpen })}
        />
      </ButtonRow>
    </Card>
  );
}
