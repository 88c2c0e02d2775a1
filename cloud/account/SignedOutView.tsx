/*
 * Draws the sheet for a user who is not signed in: tabs for login, registration, password reset
 * and the service address, with one submit button below. It keeps no state of its own. The values,
 * the chosen tab, the code countdown and the submit action come from the forms object, and each
 * field writes its change back there. The same submit serves the button and the keyboard on every
 * tab.
 */
import { DEFAULT_CLOUD_API_BASE } from "@velmora/storage";
import {
  Description,
  FILL_ROW,
  IconButton,
  ROW,
  SegmentedControl,
  SheetButton,
  TextField,
  VERBATIM,
} from "@velmora/ui";
import { StyleSheet, View } from "react-native";
import type { AccountSheet } from "./sheetContext";
import type { SignInForms } from "./useSignInForms";

/**
 * The const assertion keeps each id as its own literal type instead of a plain string.
 */
const TABS = [
  { id: "login", label: "登录" },
  { id: "register", label: "注册" },
  { id: "reset", label: "找回" },
  { id: "server", label: "服务地址" },
] as const;

/**
 * Looked up by the current tab, so a tab added above needs a label here too.
 */
const SUBMIT_LABELS = {
  login: "登录",
  register: "完成注册并登录",
  reset: "重置密码",
  server: "保存服务地址",
};

interface FormProps {
  sheet: AccountSheet;
  forms: SignInForms;
}

/**
 * The address has its own values, apart from the credential fields, though it shares their submit.
 */
function ServerField({ sheet: { frame }, forms: { server, submit } }: FormProps) {
  return (
    <>
      <Description frame={frame}>默认连接官方服务，也可指向自托管 API 地址：</Description>
      <TextField
        {...VERBATIM}
        frame={frame}
        testID="jor-cloud-api-base-input"
        accessibilityLabel="服务地址"
        placeholder={DEFAULT_CLOUD_API_BASE}
        keyboardType="url"
        value={server.values.base}
        onChangeText={(base) => server.set({ base })}
        onSubmitEditing={submit}
      />
    </>
  );
}

function CodeRow({ sheet: { frame, runner }, forms }: FormProps) {
  // Seconds left before another code may be requested. At 42 the button reads "42s 后重发" and is
  // disabled; at 0 it offers the code again. A busy runner is passed as waiting, not as disabled.
  const { countdown } = forms;
  return (
    <View style={styles.row}>
      <TextField
        frame={frame}
        testID="jor-cloud-code-input"
        placeholder="6 位邮箱验证码"
        keyboardType="number-pad"
        autoComplete="one-time-code"
        maxLength={6}
        value={forms.values.code}
        onChangeText={(code) => forms.set({ code })}
        style={FILL_ROW}
      />
      <SheetButton
        frame={frame}
        testID="jor-cloud-send-code"
        label={countdown > 0 ? `${countdown}s 后重发` : "获取验证码"}
        disabled={countdown > 0}
        waiting={runner.busy}
        onPress={forms.sendCode}
        style={styles.sendCode}
      />
    </View>
  );
}

/**
 * Registration shows a second password field, so submitting from the keyboard has to wait for that
 * one; in login and reset the first field is the last and submits itself.
 */
function PasswordFields({ sheet: { frame }, forms: { tab, values, set, submit } }: FormProps) {
  const { passwordShown } = values;
  // Shared by both password fields, so one eye button shows or hides them together. The autofill
  // hint asks for the saved password at login and for a new one otherwise.
  const field = {
    ...VERBATIM,
    frame,
    secureTextEntry: !passwordShown,
    autoComplete: tab === "login" ? "current-password" : "new-password",
  } as const;
  return (
    <>
      <View style={styles.row}>
        <TextField
          {...field}
          testID="jor-cloud-password-input"
          placeholder={tab === "login" ? "账户密码" : "设置密码（至少 6 位）"}
          value={values.password}
          onChangeText={(password) => set({ password })}
          onSubmitEditing={tab === "register" ? undefined : submit}
          style={FILL_ROW}
        />
        <IconButton
          frame={frame}
          testID="jor-cloud-toggle-password-visibility"
          name={passwordShown ? "eye-off" : "eye"}
          label={passwordShown ? "隐藏密码" : "显示密码"}
          onPress={() => set({ passwordShown: !passwordShown })}
          style={styles.eye}
        />
      </View>
      {tab === "register" && (
        <TextField
          {...field}
          testID="jor-cloud-confirm-password-input"
          placeholder="再次输入密码"
          value={values.confirmation}
          onChangeText={(confirmation) => set({ confirmation })}
          onSubmitEditing={submit}
        />
      )}
    </>
  );
}

/**
 * Registration and reset need the emailed code; login goes by email and password alone.
 */
function CredentialFields(props: FormProps) {
  const { sheet, forms } = props;
  return (
    <>
      <TextField
        {...VERBATIM}
        frame={sheet.frame}
        testID="jor-cloud-email-input"
        placeholder="邮箱地址"
        keyboardType="email-address"
        autoComplete="email"
        value={forms.values.email}
        onChangeText={(email) => forms.set({ email })}
      />
      {forms.tab !== "login" && <CodeRow {...props} />}
      <PasswordFields {...props} />
    </>
  );
}

export function SignedOutView(props: FormProps) {
  const { frame, runner } = props.sheet;
  const { tab, chooseTab, submit } = props.forms;
  // Also decides the button's testID and busy label: while the runner is busy on the address tab,
  // the button is disabled but keeps its text.
  const server = tab === "server";
  return (
    <>
      <SegmentedControl
        frame={frame}
        options={TABS}
        value={tab}
        onChange={chooseTab}
        testIDPrefix="jor-cloud-tab-"
      />
      {server ? <ServerField {...props} /> : <CredentialFields {...props} />}
      <SheetButton
        frame={frame}
        variant="primary"
        testID={server ? "jor-cloud-save-api-base" : "jor-cloud-submit"}
        label={runner.busy && !server ? "正在请求…" : SUBMIT_LABELS[tab]}
        disabled={runner.busy}
        onPress={submit}
      />
    </>
  );
}

const styles = StyleSheet.create({
  row: { ...ROW, gap: 8 },
  sendCode: { minWidth: 112 },
  eye: { minWidth: 44, minHeight: 44 },
});
