/*
 * Renders the inputs for adding one collaborator, and holds no state of its own. What is typed
 * goes through `set` into `team.invite` and comes back as `values`. Pasted card text makes a
 * further button appear, whose `fillFromCard` writes the account and email fields; submitting
 * hands over to `team.add`, which reads the same values.
 */
import {
  Chip,
  ChipRow,
  type PresentationFrame,
  SheetButton,
  TextField,
  VERBATIM,
} from "@velmora/ui";
import type { Members } from "./useMembers";

/**
 * Owner is not among the choices: a member is made co-owner later, from the member's row. `as
 * const` keeps the roles as literals, so `set({ role })` accepts them.
 */
const INVITE_ROLES = [
  { role: "editor", label: "可编辑" },
  { role: "viewer", label: "仅只读" },
] as const;

/**
 * The submit button needs both account ID and email to hold more than spaces, so "  " counts as
 * empty. The card text is optional and never blocks it.
 */
export function InviteForm({ frame, team }: { frame: PresentationFrame; team: Members }) {
  const { values, set } = team.invite;
  const field = { ...VERBATIM, frame };
  return (
    <>
      <TextField
        {...field}
        testID="jor-member-invite-card-input"
        placeholder="或粘贴对方的邀请卡片 JSON（可选）"
        value={values.cardText}
        onChangeText={(cardText) => set({ cardText })}
      />
      {values.cardText.trim() !== "" && (
        <SheetButton
          frame={frame}
          testID="jor-member-invite-card-apply"
          label="解析邀请卡片并填入"
          onPress={team.fillFromCard}
        />
      )}
      <TextField
        {...field}
        testID="jor-member-invite-account-input"
        placeholder="对方账户 ID"
        value={values.accountId}
        onChangeText={(accountId) => set({ accountId })}
      />
      <TextField
        {...field}
        testID="jor-member-invite-email-input"
        placeholder="核对对方登录邮箱"
        keyboardType="email-address"
        value={values.email}
        onChangeText={(email) => set({ email })}
      />
      <ChipRow>
        {INVITE_ROLES.map(({ role, label }) => (
          <Chip
            key={role}
            frame={frame}
            label={label}
            selected={role === values.role}
            onPress={() => set({ role })}
          />
        ))}
      </ChipRow>
      <SheetButton
        frame={frame}
        variant="primary"
        testID="jor-member-invite-submit"
        label="添加成员"
        disabled={team.busy || !values.accountId.trim() || !values.email.trim()}
        onPress={team.add}
      />
    </>
  );
}
