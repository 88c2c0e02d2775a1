// A script of its own after the page's, which an old web view may not even be able to parse.
import { reportStartFailure } from "./startFailure";

if (!window.nativeEngineAnnounceReady) reportStartFailure();
