/*
 * Keeps one library shelf for each account and answers an upload with the shelf that results, so
 * the sender can take over what other devices added.
 */
import { JsonObject } from "@velmora/format";
// Not through the package's index, which would load the device's stores.
import {
  mergeLibraryShelfSnapshots,
  parseLibraryShelfSnapshot,
} from "@/packages/storage/src/shelf/snapshot";
import { bodyOf, type Service, signedIn } from "../http";

export function shelfRoutes({ app, state }: Service): void {
  app.get("/v0/shelf", (c) => c.json({ shelf: signedIn(c, state).account.shelf ?? null }));

  app.put("/v0/shelf", async (c) => {
    const { account } = signedIn(c, state);
    const sent = parseLibraryShelfSnapshot((await bodyOf(c, { shelf: JsonObject })).shelf);
    // The first snapshot is stored as parsed. Later ones go through the merge, so an upload does
    // not simply replace what is held.
    account.shelf = account.shelf ? mergeLibraryShelfSnapshots(account.shelf, sent) : sent;
    return c.json({ shelf: account.shelf });
  });
}
