/*
 * Sends our own presence through a callback and gathers the presence of others in a map, which is
 * published to the model as its collaborators. Announcements share one throttle timer, while a
 * second timer repeats our presence and removes expired entries. The map is emptied on stop or
 * reset, so nobody from a document we left stays listed.
 */
import {
  applyRemotePresence,
  type CoreState,
  expireRemotePresence,
  listOnlineCollaborators,
  PRESENCE_HEARTBEAT_MS,
  PRESENCE_THROTTLE_MS,
  type PresenceMap,
} from "@velmora/model";
import { Timer } from "../timer";
import type { PresenceEvent } from "./types";

/** Tells the others where we are, and keeps the model's list of where they are. */
export class LivePresence {
  private readonly core: CoreState;
  private readonly transmit: () => void;
  private readonly remotePresence: PresenceMap = new Map();
  private readonly presenceTimer = new Timer();
  private readonly heartbeatTimer = new Timer();
  private presenceSentAt = 0;

  constructor(core: CoreState, transmit: () => void) {
    this.core = core;
    this.transmit = transmit;
  }

  /** Sends at once, or when the throttle allows, and then whatever holds at that moment. */
  announce(): void {
    // A timer that is already armed is left alone, so a steady stream of announcements cannot keep
    // delaying the message. The cap matters when the clock is set back: the computed wait could
    // then be far longer than the throttle.
    const wait = this.presenceSentAt + PRESENCE_THROTTLE_MS - Date.now();
    if (wait <= 0) this.send();
    else if (!this.presenceTimer.armed)
      this.presenceTimer.arm(Math.min(wait, PRESENCE_THROTTLE_MS), () => this.send());
  }

  /** Starts the heartbeat afresh. */
  start(): void {
    this.heartbeatTimer.arm(PRESENCE_HEARTBEAT_MS, () => {
      // Arming the next beat first keeps the heartbeat going even if the work below throws.
      this.start();
      if (expireRemotePresence(this.remotePresence)) this.publish();
      this.transmit();
    });
  }

  stop(): void {
    this.heartbeatTimer.clear();
    this.presenceTimer.clear();
    this.reset();
  }

  take(event: PresenceEvent): void {
    // Late events for a document that is no longer open must not enter the list.
    if (event.documentId !== this.core.latestModel.document?.id) return;
    applyRemotePresence(this.remotePresence, event);
    this.publish();
  }

  reset(): void {
    // Nothing was listed, so the model is spared a needless update.
    if (this.remotePresence.size === 0) return;
    this.remotePresence.clear();
    this.publish();
  }

  private send(): void {
    // This message already carries the current state, so a pending one would only repeat it.
    this.presenceTimer.clear();
    this.presenceSentAt = Date.now();
    this.transmit();
  }

  private publish(): void {
    this.core.setModel({ collaborators: listOnlineCollaborators(this.remotePresence) });
  }
}
