/*
 * Lets the user delete the cloud account for good, behind a link that folds the card in and out.
 * Opening it runs an inspection, whose answer is kept as closureStatus in the shared form values,
 * feeds the warnings and decides whether a password is asked for. The submit button needs the
 * account's email typed and the box ticked. A successful closure also closes the sheet.
 */
import {
  Card,
  CENTERED,
  CheckRow,
  Description,
  PILL,
  SheetButton,
  Tappable,
  TextField,
  VERBATIM,
} from "@velmora/ui";
import { StyleSheet, Text } from "react-native";
import { PasswordField } from "./passwordCards";
import type { AccountCardProps } from "./useSignedInForms";

function Consequences({ sheet: { frame }, form }: AccountCardProps) {
  // Until the inspection has answered, closureStatus is undefined: the general warning is shown
  // and the document count is left out.
  const { message, ownedDocuments = [] } = form.values.closureStatus ?? {};
  // Documents with no other owner go with the account. With otherOwners of 0, 2 and 0, the text
  // speaks of 3 documents, 2 of them exclusive.
  const exclusive = ownedDocuments.filter(({ otherOwners }) => otherOwners === 0);
  return (
    <>
      <Description frame={frame}>
        {message || "注销将永久移除云端账户与独占云文档，不可恢复；已保存在本机的脑图仍会保留。"}
      </Description>
      {ownedDocuments.length > 0 && (
        <Description frame={frame} tone="warning">
          {`涉及云端文档：${ownedDocuments.length} 份（含 ${exclusive.length} 份独占文档将被清除）`}
        </Description>
      )}
    </>
  );
}

function ClosureCard(props: AccountCardProps) {
  const { sheet, account, form } = props;
  const { frame, actions, runner } = sheet;
  const { closureStatus, closureEmail, closurePassword, acknowledged } = form.values;
  const email = closureEmail.trim();
  // Case and outer spaces don't matter for the match, while the request carries the trimmed email
  // in the case it was typed.
  const confirmed = acknowledged && email.toLowerCase() === account.email.toLowerCase();

  async function closeAccount(): Promise<void> {
    // The acknowledgement can be a constant because the button that leads here is disabled until
    // the box is ticked.
    const request = { email, currentPassword: closurePassword, acknowledge: true };
    if (await runner.runOp(() => actions.closeCloudAccount(request))) sheet.onClose();
  }

  return (
    <Card
      frame={frame}
      testID="jor-cloud-closure-card"
      tone="danger"
      icon="user-x"
      title="永久注销云端账户"
    >
      <Consequences {...props} />
      <TextField
        {...VERBATIM}
        frame={frame}
        testID="jor-cloud-closure-email"
        placeholder={`输入账户邮箱 ${account.email} 确认`}
        keyboardType="email-address"
        value={closureEmail}
        onChangeText={(closureEmail) => form.set({ closureEmail })}
      />
      {closureStatus?.requiresPassword !== false && (
        <PasswordField
          frame={frame}
          testID="jor-cloud-closure-password"
          placeholder="输入当前账户密码"
          value={closurePassword}
          onChangeText={(closurePassword) => form.set({ closurePassword })}
        />
      )}
      <CheckRow
        frame={frame}
        testID="jor-cloud-closure-ack"
        label="我已知晓云端账号及独占云文档将被永久删除且无法恢复"
        value={acknowledged}
        onChange={(acknowledged) => form.set({ acknowledged })}
      />
      <SheetButton
        frame={frame}
        variant="danger"
        testID="jor-cloud-closure-submit"
        label="确认永久注销账户"
        disabled={runner.busy || !confirmed}
        onPress={closeAccount}
      />
    </Card>
  );
}

export function AccountClosure(props: AccountCardProps) {
  const { sheet, form } = props;
  const { frame, actions, runner } = sheet;
  const { closureOpen } = form.values;

  async function toggle(): Promise<void> {
    // What would go with the account may have changed since the last look.
    form.set({ closureOpen: !closureOpen, closureStatus: undefined });
    // closureOpen still holds the value from the render before the tap, so true means the card was
    // just folded and nothing needs inspecting.
    if (closureOpen) return;
    const inspected = await runner.attempt(actions.inspectAccountClosure);
    // Without a result the status stays undefined, and the card then asks for the password, since
    // only an explicit false hides that field.
    if (inspected) form.set({ closureStatus: inspected.status });
  }

  return (
    <>
      <Tappable
        frame={frame}
        testID="jor-cloud-toggle-closure"
        aria-expanded={closureOpen}
        disabled={runner.busy}
        onPress={toggle}
        style={styles.link}
      >
        <Text style={[frame.styles.caption, styles.underlined]}>
          {closureOpen ? "收起账户注销" : "需要永久注销此云端账户？"}
        </Text>
      </Tappable>
      {closureOpen && <ClosureCard {...props} />}
    </>
  );
}

const styles = StyleSheet.create({
  link: { ...CENTERED, ...PILL, alignSelf: "center", minHeight: 40, paddingHorizontal: 12 },
  underlined: { textDecorationLine: "underline" },
});
