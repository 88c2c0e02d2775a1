// Expo's command line, offline and without telemetry.
import { run } from "./run.mts";

run(`expo ${process.argv.slice(2).join(" ")}`);
