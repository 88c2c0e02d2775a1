/*
 * Offers public links to a document, or a sign-in prompt while there is no usable cloud session.
 * `ShareLinksCard` makes that choice first, so the buttons for syncing and creating links appear
 * just for a signed-in user. Actions go to `sharing`, while `dialog.runner.busy` blocks the
 * buttons that must not overlap a running operation. Each link gets a row, and revoking takes two
 * taps.
 */
import { needsSignIn, type ShareLink } from "@velmora/model";
import { ButtonRow, Card, Description, ItemRow, SheetButton } from "@velmora/ui";
import type { ExportAndShareDialog } from "./dialogContext";
import { TwoStepButton } from "./TwoStepButton";
import type { ShareLinks } from "./useShareLinks";

interface ShareLinksProps {
  dialog: ExportAndShareDialog;
  sharing: ShareLinks;
}

const SIGN_IN_PROMPTS = {
  signedOut: {
    text: "公开分享链接通过云端签发，支持随时撤销访问权。登录云端账户后即可为此脑图创建只读网页链接。",
    button: "登录云端账户",
  },
  expired: {
    text: "当前云端登录状态已失效，本机修改仍完整保留。重新登录云端账户后可同步并为此脑图创建只读网页链接。",
    button: "重新登录云端账户",
  },
};

/**
 * It is rendered when there is no account or when the account has to sign in again. An account
 * that is present can therefore only mean an expired session. Without `onOpenAccount` the text
 * stands alone, with no button.
 */
function SignInPrompt({ frame, model, onClose, onOpenAccount }: ExportAndShareDialog) {
  const { text, button } = SIGN_IN_PROMPTS[model.cloudAccount ? "expired" : "signedOut"];
  return (
    <Card frame={frame}>
      <Description frame={frame}>{text}</Description>
      {onOpenAccount && (
        <SheetButton
          frame={frame}
          variant="primary"
          testID="jor-export-open-account"
          label={button}
          onPress={() => {
            // This dialog is closed before the account one is asked for.
            onClose();
            onOpenAccount();
          }}
        />
      )}
    </Card>
  );
}

/**
 * A link may come without its address. The title is then the first 8 characters of its ID, and
 * there is nothing to hand to the share sheet. The expiry keeps 10 characters:
 * "2031-05-04T08:00:00Z" shows as "2031-05-04".
 */
function LinkRow({ dialog, sharing, link }: ShareLinksProps & { link: ShareLink }) {
  const { frame, runner } = dialog;
  const { id, url, expiresAt } = link;
  // A single ID is held for the whole list, so at most one row asks at a time. A running operation
  // disables the confirming tap but not the first one, which merely opens the question.
  const asking = sharing.revokingId === id;
  return (
    <ItemRow
      selectable
      frame={frame}
      title={url ?? `分享编号 ${id.slice(0, 8)}`}
      detail={`有效期至 ${expiresAt.slice(0, 10)}`}
    >
      {url && (
        <SheetButton small frame={frame} label="分享" onPress={() => sharing.handOver(url)} />
      )}
      <TwoStepButton
        frame={frame}
        label="撤销"
        testID={`jor-share-revoke-${id}`}
        confirmTestID={`jor-share-revoke-confirm-${id}`}
        asking={asking}
        disabled={asking && runner.busy}
        onAsk={(asks) => sharing.setRevokingId(asks ? id : null)}
        onConfirm={() => sharing.revoke(id)}
      />
    </ItemRow>
  );
}

export function ShareLinksCard({ dialog, sharing }: ShareLinksProps) {
  const { frame, model, runner } = dialog;
  // Both conditions are needed: no account at all, and an account whose session no longer works.
  if (!model.cloudAccount || needsSignIn(model)) return <SignInPrompt {...dialog} />;
  return (
    <Card frame={frame}>
      <Description frame={frame}>
        {model.cloudOnline
          ? "签发链接前会先确保当前内容已同步至云端；撤销链接后新的在线访问将被拒绝。"
          : "当前离线，修改已保存在本机；恢复联网后可同步并签发只读链接。"}
      </Description>
      <ButtonRow>
        <SheetButton
          grow
          frame={frame}
          icon="cloud"
          testID="jor-cloud-sync-doc"
          label="同步到云端"
          disabled={runner.busy}
          onPress={sharing.sync}
        />
        <SheetButton
          grow
          frame={frame}
          variant="primary"
          icon="link"
          testID="jor-create-share-link"
          label="生成只读链接"
          disabled={runner.busy}
          onPress={sharing.create}
        />
      </ButtonRow>
      {sharing.links.map((link) => (
        <LinkRow key={link.id} dialog={dialog} sharing={sharing} link={link} />
      ))}
    </Card>
  );
}
