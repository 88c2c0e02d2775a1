/*
 * Checks presence records, colours and avatar initials with fixed times passed in, so order and
 * expiry never depend on the clock.
 */
import { expect, test } from "vitest";
import {
  applyRemotePresence,
  collaboratorColor,
  collaboratorInitials,
  colorIndexFor,
  expireRemotePresence,
  groupCollaboratorsByNode,
  listOnlineCollaborators,
  type PresenceMap,
} from "./cloudPresence";

test("sessions are listed newest first, grouped by topic, and dropped once they go quiet", () => {
  const map: PresenceMap = new Map();
  applyRemotePresence(map, { sessionId: "c", displayName: "旧", nodeId: "n2", now: 0 });
  applyRemotePresence(map, { sessionId: "c", displayName: " 林 ", nodeId: " n1 ", now: 999 });
  applyRemotePresence(map, { sessionId: "b", displayName: " ", nodeId: " ", now: 1000 });
  applyRemotePresence(map, { sessionId: "a", displayName: "周", nodeId: "n1", now: 1000 });

  // `a` and `b` tie at 1000, so the id decides. The blank topic of `b` became null, which keeps it
  // out of the groups.
  const online = listOnlineCollaborators(map);
  expect(online.map(({ displayName }) => displayName)).toEqual(["周", "协作者", "林"]);
  expect([...groupCollaboratorsByNode(online)]).toEqual([["n1", [online[0], online[2]]]]);

  // `c` was last seen at 999: 45,000 ms of silence still passes, 45,001 does not.
  expect(expireRemotePresence(map, 45_999)).toBe(false);
  expect(expireRemotePresence(map, 46_000)).toBe(true);
  expect([...map.keys()].sort()).toEqual(["a", "b"]);
});

test("colours follow the 32-bit hash that other clients use, and wrap around the palette", () => {
  // "polygenelubricants" hashes to exactly -2^31.
  expect(["", "a", "hello", "polygenelubricants"].map(colorIndexFor)).toEqual([0, 1, 2, 0]);
  // 9 wraps to 1 and -1 to 7; NaN finds no entry and falls back to the first colour.
  expect(collaboratorColor(9, false)).toBe("#1f5fbf");
  expect(collaboratorColor(-1, true)).toBe("#88d49e");
  expect(collaboratorColor(Number.NaN, false)).toBe("#536d32");
});

// Characters are taken by code point, so an emoji's surrogate pair stays whole.
test.each([
  [" ", "协"],
  ["a", "a"],
  ["林晓", "林"],
  ["ada.lovelace", "AL"],
  ["ada", "AD"],
  ["😀 x", "😀X"],
])("the avatar of %j reads %s", (name, initials) => {
  expect(collaboratorInitials(name)).toBe(initials);
});
