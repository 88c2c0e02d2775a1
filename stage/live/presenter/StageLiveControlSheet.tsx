import { shareText } from "@velmora/platform/textShare";
import { Text, View } from "react-native";
import { StageButton } from "../../controls/StageButton";
import {
  SheetScroller,
  StageSheetFrame,
  type StageSheetProps,
} from "../../controls/StageSheetFrame";
import { stageStyles } from "../../controls/themeStyles";
import { LiveCard, QuestionRow } from "../parts";
import type { LivePart } from "./livePart";
import { useVoteForm, VoteCard } from "./VoteCard";

interface StageLiveControlSheetProps extends StageSheetProps, LivePart {
  visible: boolean;
  signedIn: boolean;
  onOpenAccount: () => void;
  errorText: string;
}

function subtitleOf({ cast: { livePubId, liveConnected } }: LivePart): string {
  if (!livePubId) return "将当前讲述路线发布为实时观众流，并支持手机遥控翻页";
  const status = liveConnected
    ? "投屏进行中 · 实时通道已连接 · 场次 "
    : "投屏已创建 · 正在同步通道 · 场次 ";
  return status + livePubId.slice(-8);
}

export function StageLiveControlSheet(props: StageLiveControlSheetProps) {
  const { visible, theme, reducedMotion, onClose, cast, signedIn } = props;
  const form = useVoteForm(visible);
  return (
    <StageSheetFrame
      {...{ visible, theme, reducedMotion, onClose }}
      title="在线投屏与现场互动"
      subtitle={subtitleOf(props)}
      closeLabel="关闭投屏控制面板"
      closeTestID="jor-stage-live-sheet-close"
      heightShare={0.86}
      errorText={form.values.error || props.errorText}
      testID="jor-stage-live-sheet"
    >
      <SheetScroller maxHeight={480}>
        {!signedIn && <SignInCard {...props} />}
        {cast.livePubId ? (
          <>
            <CastButtons {...props} />
            <AudienceLinkCard {...props} />
            <RemoteCard {...props} />
            <VoteCard {...props} form={form} />
            <QuestionCard {...props} />
          </>
        ) : (
          signedIn && <StartButton {...props} />
        )}
      </SheetScroller>
    </StageSheetFrame>
  );
}

function SignInCard({ theme, cast, onOpenAccount }: StageLiveControlSheetProps) {
  const { hint } = stageStyles(theme);
  return (
    <LiveCard theme={theme} title="请先登录云端账号">
      {cast.livePubId ? (
        <>
          <Text style={hint}>登录状态已失效，观众暂时看不到新的翻页。重新登录后投屏会继续。</Text>
          <StageButton
            theme={theme}
            look="primary"
            label="重新登录云账户"
            testID="jor-stage-live-open-login"
            onPress={onOpenAccount}
          />
        </>
      ) : (
        <Text style={hint}>
          在线投屏、观众问答与遥控器需要使用云端服务发布实时场次。登录后即可一键开启。
        </Text>
      )}
    </LiveCard>
  );
}

function StartButton({ theme, busyAction, routines }: LivePart) {
  const starting = busyAction === "live-start";
  return (
    <StageButton
      theme={theme}
      look="primary"
      icon={starting ? undefined : "stage"}
      spinning={starting}
      label={starting ? "正在发布并连接…" : "开始在线投屏"}
      accessibilityLabel="开始在线投屏"
      testID="jor-stage-live-start"
      disabled={Boolean(busyAction)}
      onPress={routines.onStartLive}
    />
  );
}

function CastButtons({ theme, busyAction, routines }: LivePart) {
  const { row, fill } = stageStyles(theme);
  const shared = { theme, style: fill, disabled: Boolean(busyAction) };
  return (
    <View style={row}>
      <StageButton
        {...shared}
        look="primary"
        icon="cloud-upload"
        label={busyAction === "live-republish" ? "正在更新…" : "同步修改"}
        testID="jor-stage-live-republish"
        onPress={routines.onRepublishLive}
      />
      <StageButton
        {...shared}
        look="destructive"
        icon="cloud-off"
        label="结束投屏"
        testID="jor-stage-live-stop"
        onPress={routines.onStopLive}
      />
    </View>
  );
}

/** The link stays on screen to be copied, so a share sheet that fails needs no message. */
const shareLink = (message: string, link: string) =>
  shareText(message, `${message}\n${link}`).catch(() => undefined);

function LinkText({ theme, link, testID }: LivePart & { link: string; testID: string }) {
  return (
    <Text selectable numberOfLines={2} testID={testID} style={stageStyles(theme).hint}>
      {link}
    </Text>
  );
}

function AudienceLinkCard(part: LivePart) {
  const { theme, cast } = part;
  const { audienceUrl } = cast;
  if (!audienceUrl) return null;
  const share = (
    <StageButton
      theme={theme}
      icon="share"
      label="分享链接"
      testID="jor-stage-live-share-audience"
      onPress={() => shareLink("正在演说：请打开链接同步观看", audienceUrl)}
    />
  );
  return (
    <LiveCard theme={theme} title="观众观看链接" action={share}>
      <LinkText {...part} link={audienceUrl} testID="jor-stage-live-audience-link" />
    </LiveCard>
  );
}

function RemoteCard(part: LivePart) {
  const { theme, cast, busyAction, routines } = part;
  const { liveBlackout, remoteUrl } = cast;
  const { wrap } = stageStyles(theme);
  return (
    <LiveCard theme={theme} title="手机遥控与控场">
      <View style={wrap}>
        <StageButton
          theme={theme}
          icon={liveBlackout ? "eye" : "eye-off"}
          label={liveBlackout ? "恢复画面" : "黑屏暂停"}
          testID="jor-stage-live-blackout"
          selected={liveBlackout}
          onPress={routines.onToggleBlackout}
        />
        <StageButton
          theme={theme}
          icon="reset"
          label="主讲接管"
          testID="jor-stage-live-handover"
          onPress={routines.onHandover}
        />
      </View>
      <View style={wrap}>
        <StageButton
          theme={theme}
          icon="local-device"
          label={remoteUrl ? "重置遥控口令" : "开启手机遥控"}
          testID="jor-stage-live-arm-remote"
          disabled={Boolean(busyAction)}
          onPress={routines.onArmRemote}
        />
        {remoteUrl ? (
          <>
            <StageButton
              theme={theme}
              icon="share"
              label="分享遥控"
              testID="jor-stage-live-share-remote"
              onPress={() => shareLink("演说遥控器链接（含口令，请勿公开分享）", remoteUrl)}
            />
            <StageButton
              theme={theme}
              look="destructive"
              label="停用"
              testID="jor-stage-live-disable-remote"
              onPress={routines.onDisableRemote}
            />
          </>
        ) : null}
      </View>
      {remoteUrl ? (
        <LinkText {...part} link={remoteUrl} testID="jor-stage-live-remote-link" />
      ) : null}
    </LiveCard>
  );
}

function QuestionCard({ theme, cast: { questions }, routines }: LivePart) {
  const waiting = questions.filter(({ status }) => status === "open").length;
  return (
    <LiveCard theme={theme} title={`观众提问（${waiting} 待处理 / 共 ${questions.length}）`}>
      {questions.length === 0 && (
        <Text style={stageStyles(theme).hint}>暂无观众提问，观众提交问题后将实时显示在这里。</Text>
      )}
      {questions.map((question) => (
        <QuestionRow
          key={question.id}
          theme={theme}
          text={question.text}
          taken={question.status === "taken"}
          status={question.status === "taken" ? "已采纳回答" : "待回应"}
        >
          {question.status === "open" && (
            <StageButton
              theme={theme}
              look="tinted"
              label="采用并切入支线"
              testID={`jor-stage-take-question-${question.id}`}
              onPress={() => routines.onTakeQuestion(question)}
            />
          )}
        </QuestionRow>
      ))}
    </LiveCard>
  );
}
