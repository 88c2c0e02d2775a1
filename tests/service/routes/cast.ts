/*
 * Runs the live side of a stage publication: who steers it, what it shows, and the questions and
 * votes around it. Each publication has one Cast, which the HTTP routes and the sockets share, so
 * a change made through either reaches the linked sockets by way of tell. Controls go through
 * steer, which checks their form and the author, and then through Cast.apply, which holds the
 * epoch and sequence rules. Questions and votes go out through announce.
 */
import { NonEmptyText } from "@velmora/format";
import type { Context } from "hono";
import * as v from "valibot";
import type { StageAuthTokens } from "@/cloud/service/stage/credentials";
import { type Frame, linkFrames } from "../frameLink";
import { bodyOf, checked, found, Refusal, type Service } from "../http";
import { newId, type Publication } from "../state";
import { credentialsIn, publicationIn, requireAuthor } from "./stage";

const SESSION = "/v0/stage/sessions/:id";
const QUESTIONS = "/v0/stage/publications/:id/questions";
const VOTES = "/v0/stage/publications/:id/votes";

const count = (least: number) => v.pipe(v.number(), v.safeInteger(), v.minValue(least));
const Wording = v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(500));

/**
 * v.object drops the keys it does not list. A socket frame may carry its tokens beside the
 * control's own fields, and without this they would enter the session that goes to each link.
 */
const Control = v.object({
  publicationId: NonEmptyText,
  presenterId: NonEmptyText,
  controlEpoch: count(1),
  sequence: count(1),
  routeId: v.string(),
  sceneId: NonEmptyText,
  step: count(0),
  transition: v.string(),
  intent: v.picklist(["show", "republish", "arm-remote", "handover", "remote"]),
  remoteToken: v.nullish(NonEmptyText),
  blackout: v.boolean(),
});

type Control = v.InferOutput<typeof Control>;
/**
 * The part of a control that is kept and sent to the links. The remoteToken stays out because it
 * lets its holder steer.
 */
type Session = Omit<Control, "intent" | "remoteToken">;
type Link = ReturnType<typeof linkFrames>;

interface Vote {
  id: string;
  prompt: string;
  options: string[];
  closed: boolean;
  /** The latest choice of each voter. */
  choices: Map<string, number>;
}

/**
 * Swaps the voters' ids for a total per option: with three options and the choices 0, 2, 2 the
 * counts are [1, 0, 2].
 */
function shownVote({ choices, ...vote }: Vote) {
  const chosen = [...choices.values()];
  const counts = vote.options.map((_, index) => chosen.filter((one) => one === index).length);
  return { ...vote, counts };
}

/**
 * The epoch decides, and the sequence only when the epochs are equal, as a difference of 0 falls
 * through. Epoch 3 sequence 1 is after epoch 2 sequence 9. An equal pair is not after, so a
 * repeated control counts as overtaken.
 */
function isAfter(next: Session, last: Session | null): boolean {
  return !last || (next.controlEpoch - last.controlEpoch || next.sequence - last.sequence) > 0;
}

/** What happens around one publication while it is being cast. */
class Cast {
  session: Session | null = null;
  readonly questions = new Map<string, { id: string; text: string; status: "open" | "taken" }>();
  readonly votes = new Map<string, Vote>();
  readonly links = new Set<Link>();
  /**
   * The token that a remote has to present; null while none is armed.
   */
  private remoteToken: string | null = null;
  /**
   * The control that last set the token. It is kept apart from the session because an overtaken
   * control can still arm.
   */
  private armedAt: Session | null = null;

  tell(frame: Frame): void {
    for (const link of this.links) link.send(frame);
  }

  /** False for a control that a later one has overtaken. */
  apply({ intent, remoteToken = null, ...next }: Control): boolean {
    const { controlEpoch = 0, presenterId } = this.session ?? {};
    const fromRemote = intent === "remote";
    // Without the null test, a remote control with no token would match the null of an unarmed
    // cast and pass.
    if (fromRemote && (remoteToken === null || remoteToken !== this.remoteToken)) {
      throw new Refusal(403, "FORBIDDEN", "遥控口令已失效，请向主讲索取新的遥控链接。");
    }
    // Only the author opens an epoch, and within it only the presenter who opened it steers.
    const opensEpoch = !fromRemote && next.controlEpoch > controlEpoch;
    // With epoch 4 opened by presenter A, an author's control for epoch 5 passes from any
    // presenter, one for 4 needs A's presenterId, and one for 3 is refused. Before the first
    // control the epoch is 0, so the author's first control opens one.
    if (!opensEpoch && (next.controlEpoch !== controlEpoch || next.presenterId !== presenterId)) {
      throw new Refusal(409, "STALE_EPOCH", "控制权已转移，主讲可点「主讲接管」收回。");
    }
    // Even when it is overtaken: a busy remote must not be able to keep itself armed.
    if (intent === "arm-remote" && isAfter(next, this.armedAt)) {
      // Arming with null disarms. Comparing with armedAt keeps an older control that arrives late
      // from bringing back a former token.
      this.remoteToken = remoteToken;
      this.armedAt = next;
    }
    if (!isAfter(next, this.session)) return false;
    this.session = next;
    this.tell({ session: next });
    return true;
  }
}

/** A frame shows in the traffic as "IN CONTROL", "OUT SESSION", "OUT VOTE" and so on. */
function kindOf(frame: Frame): string {
  // The first of these keys found in the frame names it. A bare control has publicationId but not
  // publication, so it comes out as "CONTROL".
  const kinds = ["revoked", "error", "session", "publication", "question", "vote"];
  return (kinds.find((kind) => kind in frame) ?? "control").toUpperCase();
}

export function castRoutes({ app, state, traffic, onSocket }: Service): void {
  // Keyed by the publication object itself, so the state has to hand out the same object each time
  // for the cast to be found again.
  const casts = new WeakMap<Publication, Cast>();

  function castOf(publication: Publication): Cast {
    const cast = casts.get(publication) ?? new Cast();
    casts.set(publication, cast);
    return cast;
  }

  const castIn = (c: Context) => castOf(publicationIn(c, state));
  const ownCastIn = (c: Context) =>
    castOf(requireAuthor(publicationIn(c, state), credentialsIn(c), state));

  function steer(publication: Publication, body: unknown, tokens: StageAuthTokens): boolean {
    const control = checked(Control, body);
    checked(v.literal(publication.id), control.publicationId);
    // A remote needs no author tokens, because apply checks its remoteToken instead.
    if (control.intent !== "remote") requireAuthor(publication, tokens, state);
    return castOf(publication).apply(control);
  }

  function announce(c: Context, kind: "question" | "vote", record: object) {
    castIn(c).tell({ kind, [kind]: record });
    return c.json({ [kind]: record });
  }

  function dismiss(link: Link): void {
    link.send({ revoked: true });
    link.close(1008);
  }

  state.on("publicationChanged", (publication) =>
    castOf(publication).tell({ publication: publication.content }),
  );
  state.on("publicationRevoked", (publication) => castOf(publication).links.forEach(dismiss));

  onSocket(/^\/v0\/stage\/sessions\/([^/]+)\/live$/, (socket, { params: [id = ""] }) => {
    const publication = state.publications.get(id);
    // Linked even for an unknown or revoked publication, since dismiss needs a link to say so
    // before it closes the socket.
    const link = linkFrames(socket, traffic, {
      kindOf,
      take(frame) {
        // Tested for each frame, as the publication can be revoked while the socket is open.
        if (!publication || publication.revoked) return;
        const tokens = {
          authorToken: v.optional(v.string()),
          accountToken: v.optional(v.string()),
        };
        if (steer(publication, frame.control ?? frame, checked(v.object(tokens), frame))) return;
        throw new Refusal(409, "STALE_SEQUENCE", "画面刚被另一台设备切换，这一步未生效。");
      },
      refuse: (_, { message, code }) => link.send({ error: message, code }),
    });
    if (!publication || publication.revoked) return dismiss(link);

    const { links, session, questions, votes } = castOf(publication);
    // Nothing is awaited between joining the links and sending the present state, so no
    // announcement is lost in between.
    links.add(link);
    socket.on("close", () => links.delete(link));
    // A client does not catch up over HTTP when it reconnects.
    link.send({ session });
    for (const question of questions.values()) link.send({ kind: "question", question });
    for (const vote of votes.values()) link.send({ kind: "vote", vote: shownVote(vote) });
  });

  app.get(SESSION, (c) => c.json({ session: castIn(c).session }));

  app.post(SESSION, async (c) => {
    const body = await bodyOf(c, {});
    const applied = steer(publicationIn(c, state), body, credentialsIn(c));
    return c.json({ session: castIn(c).session, applied });
  });

  app.get(QUESTIONS, (c) => c.json({ questions: [...castIn(c).questions.values()] }));

  app.post(QUESTIONS, async (c) => {
    const { text } = await bodyOf(c, { text: Wording });
    const question = { id: newId("question"), text, status: "open" } as const;
    castIn(c).questions.set(question.id, question);
    return announce(c, "question", question);
  });

  app.post(`${QUESTIONS}/:questionId/take`, (c) => {
    const { questions } = ownCastIn(c);
    const question = found(questions.get(c.req.param("questionId")), "找不到这个提问。");
    question.status = "taken";
    return announce(c, "question", question);
  });

  const voteIn = (c: Context, { votes }: Cast) =>
    found(votes.get(c.req.param("voteId") ?? ""), "找不到这次投票。");

  app.get(VOTES, (c) => c.json({ votes: [...castIn(c).votes.values()].map(shownVote) }));

  app.post(VOTES, async (c) => {
    const { votes } = ownCastIn(c);
    const { prompt, options } = await bodyOf(c, {
      prompt: Wording,
      options: v.pipe(v.array(Wording), v.minLength(2), v.maxLength(6)),
    });
    const vote: Vote = { id: newId("vote"), prompt, options, closed: false, choices: new Map() };
    votes.set(vote.id, vote);
    return announce(c, "vote", shownVote(vote));
  });

  app.post(`${VOTES}/:voteId`, async (c) => {
    // Looked up before the body is read, because the options set the range of optionIndex: with
    // three of them, 0 to 2 pass.
    const vote = voteIn(c, castIn(c));
    const { optionIndex, voterId } = await bodyOf(c, {
      optionIndex: v.pipe(count(0), v.maxValue(vote.options.length - 1)),
      voterId: v.pipe(v.string(), v.regex(/^[\w-]{16,128}$/)),
    });
    // Tested after the body has been awaited, so a vote closed in the meantime takes no more
    // choices.
    if (vote.closed) throw new Refusal(409, "VOTE_CLOSED", "这次投票已经结束。");
    // Stored by voter, so voting again replaces the earlier choice.
    vote.choices.set(voterId, optionIndex);
    return announce(c, "vote", shownVote(vote));
  });

  app.post(`${VOTES}/:voteId/close`, (c) => {
    const vote = voteIn(c, ownCastIn(c));
    vote.closed = true;
    return announce(c, "vote", shownVote(vote));
  });
}
