/*
 * Shows who has access to the document and, to those who may manage it, the controls for changing
 * that. The rows come from `team.members`, and each button calls back into `team`, which runs the
 * change and reads the list again. Nothing is kept here: even the pending question about a removal
 * lives in `team.removingId`.
 */
import type { CloudRole, CollaboratorMember } from "@velmora/model";
import { Card, Description, ItemRow, type PresentationFrame, SheetButton } from "@velmora/ui";
import { InviteForm } from "./InviteForm";
import { TwoStepButton } from "./TwoStepButton";
import type { Members } from "./useMembers";

/**
 * Being a `Record` over `CloudRole`, this stops compiling when a role is added without a name.
 */
const ROLE_NAMES: Record<CloudRole, string> = {
  owner: "所有者",
  editor: "可编辑",
  viewer: "仅查看",
};

interface MembersProps {
  frame: PresentationFrame;
  team: Members;
}

function MemberControls({ frame, team, member }: MembersProps & { member: CollaboratorMember }) {
  const { accountId } = member;
  const edits = member.role === "editor";
  // `removingId` holds one account at a time, so asking in one row withdraws the question in
  // another.
  const asking = team.removingId === accountId;
  const removal = (
    <TwoStepButton
      frame={frame}
      label="移除"
      testID={`jor-member-remove-${accountId}`}
      confirmTestID={`jor-member-confirm-remove-${accountId}`}
      asking={asking}
      disabled={team.busy}
      onAsk={(asks) => team.askToRemove(asks ? accountId : undefined)}
      onConfirm={() => team.remove(accountId)}
    />
  );
  // While the question is open the role buttons are gone, which leaves just the confirm and cancel
  // buttons in the row.
  if (asking) return removal;
  return (
    <>
      <SheetButton
        small
        frame={frame}
        testID={`jor-member-toggle-role-${accountId}`}
        label={edits ? "设为只读" : "设为编辑"}
        disabled={team.busy}
        onPress={() => team.updateMemberRole(accountId, edits ? "viewer" : "editor")}
      />
      <SheetButton
        small
        frame={frame}
        testID={`jor-member-promote-owner-${accountId}`}
        label="设为共同拥有者"
        disabled={team.busy}
        onPress={() => team.updateMemberRole(accountId, "owner")}
      />
      {removal}
    </>
  );
}

function MemberRows({ frame, team }: MembersProps) {
  const { members, reachable, mayManage } = team;
  // Undefined means not read yet, which is different from the empty list below, read or concluded
  // to have nobody in it.
  if (!members) {
    return (
      <Description frame={frame}>
        {reachable ? "正在读取云端协作成员…" : "连接云端后，这里会显示协作成员。"}
      </Description>
    );
  }
  if (members.length === 0) {
    return (
      <Description frame={frame}>当前仅本人可访问，上传云端后可按账户 ID 邀请协作者。</Description>
    );
  }
  // One's own row and those of owners get no controls. Promoting a member to owner therefore
  // cannot be undone from this card.
  return members.map((member) => (
    <ItemRow
      key={member.accountId}
      frame={frame}
      title={`${member.emailHint || member.accountId}${member.isSelf ? "（我）" : ""}`}
      detail={ROLE_NAMES[member.role]}
    >
      {mayManage && !member.isSelf && member.role !== "owner" && (
        <MemberControls frame={frame} team={team} member={member} />
      )}
    </ItemRow>
  ));
}

export function MembersCard({ frame, team }: MembersProps) {
  return (
    <Card frame={frame} title="协作成员与角色权限">
      {!team.mayManage && (
        <Description frame={frame} testID="jor-members-readonly-hint">
          仅文档所有者可邀请成员、调整权限或移除成员。
        </Description>
      )}
      <MemberRows frame={frame} team={team} />
      {team.mayManage && <InviteForm frame={frame} team={team} />}
    </Card>
  );
}
