/*
 * Holds the password input shared by the account cards and two cards that use it: one renews an
 * expired sign-in, the other changes the password. Both keep what is typed in the shared form
 * values, run their action through the sheet's runner and clear the passwords only after success,
 * so a failed attempt can be corrected without typing everything again.
 */
import { Card, Description, SheetButton, TextField, VERBATIM } from "@velmora/ui";
import type { ComponentProps } from "react";
import type { AccountCardProps } from "./useSignedInForms";

/**
 * The caller's props come last and win over the defaults; the field for the new password relies on
 * this to replace the autofill hint.
 */
export function PasswordField(props: ComponentProps<typeof TextField>) {
  return <TextField {...VERBATIM} secureTextEntry autoComplete="current-password" {...props} />;
}

export function ExpiredSignInCard({ sheet, account, form }: AccountCardProps) {
  const { frame, actions, runner, messages } = sheet;
  const { reauthPassword } = form.values;

  async function signInAgain(): Promise<void> {
    // The email comes from the account on show, so the user supplies only the password and can't
    // enter a different account here.
    if (!(await runner.runOp(() => actions.loginCloud(account.email, reauthPassword)))) return;
    form.set({ reauthPassword: "" });
    messages.setNotice("已恢复云端登录与自动同步。");
  }

  return (
    <Card
      frame={frame}
      testID="jor-cloud-auth-expired-card"
      tone="warning"
      icon="warning"
      title="登录状态已失效"
      titleRole="alert"
    >
      <Description frame={frame}>
        自动同步已暂停，本机脑图与离线编辑均安全保留。输入密码重新验证即可恢复同步：
      </Description>
      <PasswordField
        frame={frame}
        testID="jor-cloud-reauth-password"
        placeholder={`输入 ${account.email} 的密码`}
        value={reauthPassword}
        onChangeText={(reauthPassword) => form.set({ reauthPassword })}
        onSubmitEditing={signInAgain}
      />
      <SheetButton
        frame={frame}
        variant="primary"
        testID="jor-cloud-reauth-submit"
        label="重新验证并恢复同步"
        disabled={runner.busy}
        onPress={signInAgain}
      />
    </Card>
  );
}

export function PasswordChangeCard(props: AccountCardProps & { onChanged: () => void }) {
  const { sheet, form, onChanged } = props;
  const { frame, actions, runner, messages } = sheet;
  const { currentPassword, newPassword } = form.values;

  async function change(): Promise<void> {
    const changed = await runner.runOp(() =>
      actions.changeCloudPassword(currentPassword, newPassword),
    );
    // Without a result the form stays open with its contents, and onChanged is not called.
    if (!changed) return;
    // Closing the form takes this card off the screen; the notice belongs to the sheet, so it can
    // still be shown.
    form.set({ currentPassword: "", newPassword: "", passwordFormOpen: false });
    messages.setNotice("密码已更新。");
    onChanged();
  }

  return (
    <Card frame={frame} title="修改账户密码">
      <PasswordField
        frame={frame}
        placeholder="当前密码"
        value={currentPassword}
        onChangeText={(currentPassword) => form.set({ currentPassword })}
      />
      <PasswordField
        frame={frame}
        placeholder="新密码（至少 6 位）"
        autoComplete="new-password"
        value={newPassword}
        onChangeText={(newPassword) => form.set({ newPassword })}
        onSubmitEditing={change}
      />
      <SheetButton
        frame={frame}
        variant="primary"
        label="确认更新密码"
        disabled={runner.busy}
        onPress={change}
      />
    </Card>
  );
}
