/*
 * Signs out of the cloud account in two steps: a button sets signOutOpen, and the card that
 * replaces it offers to keep the local copies, clean up the synced ones, or cancel. The unsent
 * maps are counted from the model at each render, so the clean-up becomes available once nothing
 * is left to send and the runner is idle.
 */
import type { AppModel } from "@velmora/model";
import { Card, Description, SheetButton } from "@velmora/ui";
import type { AccountCardProps } from "./useSignedInForms";

/**
 * How many maps have to sync before a clean-up, and how many it leaves here because a reader's edits
 * never go up. It leaves the trash alone too.
 */
function countUnsent({ entries, localTrash = {}, cleanSyncedIds = [] }: AppModel) {
  // Only the object's own keys are looked at, so an id that matches an inherited property name is
  // not taken for trash.
  const unsent = entries.filter(
    ({ id, syncStatus }) =>
      (syncStatus === "pending" || syncStatus === "error") && !Object.hasOwn(localTrash, id),
  );
  const readOnly = unsent.filter(({ cloudRole }) => cloudRole === "viewer");
  // With 5 unsent maps, 2 of them read-only and 1 of those in cleanSyncedIds, unsynced is 3 and
  // kept is 1. Only unsynced blocks the clean-up; kept merely informs.
  return {
    unsynced: unsent.length - readOnly.length,
    kept: readOnly.filter(({ id }) => !cleanSyncedIds.includes(id)).length,
  };
}

function SignOutConfirmation({ sheet, form }: AccountCardProps) {
  const { frame, model, actions, runner } = sheet;
  const { unsynced, kept } = countUnsent(model);
  const signOut = (clearSyncedLocalCopies: boolean) =>
    runner.runOp(() => actions.logoutCloud({ clearSyncedLocalCopies }));

  return (
    <Card frame={frame} testID="jor-cloud-logout-confirm-card" title="退出云端账户">
      <Description frame={frame}>请选择本机已存脑图的处理方式（云端文档不会受影响）：</Description>
      {unsynced > 0 && (
        <Description frame={frame} tone="warning">
          {`注意：当前有 ${unsynced} 份脑图含有未上传修改，为防数据丢失已禁用清理选项，请保留本机副本或联网同步后再清理。`}
        </Description>
      )}
      {kept > 0 && (
        <Description frame={frame}>
          {`有 ${kept} 份只读脑图含有无法上传的修改，清理时会保留在本机。`}
        </Description>
      )}
      <SheetButton
        frame={frame}
        variant="primary"
        testID="jor-cloud-logout-keep"
        label="退出并保留本机副本"
        disabled={runner.busy}
        onPress={() => signOut(false)}
      />
      <SheetButton
        frame={frame}
        variant="danger"
        testID="jor-cloud-logout-clear"
        label="退出并清理此账号已同步副本"
        disabled={runner.busy || unsynced > 0}
        onPress={() => signOut(true)}
      />
      <SheetButton
        frame={frame}
        variant="link"
        label="暂不退出"
        onPress={() => form.set({ signOutOpen: false })}
      />
    </Card>
  );
}

export function SignOut(props: AccountCardProps) {
  const { sheet, form } = props;
  if (form.values.signOutOpen) return <SignOutConfirmation {...props} />;
  return (
    <SheetButton
      frame={sheet.frame}
      variant="danger"
      testID="jor-cloud-logout"
      label="退出当前云账户"
      disabled={sheet.runner.busy}
      onPress={() => form.set({ signOutOpen: true })}
    />
  );
}
