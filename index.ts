/*
 * Registers the root component under the name in the application settings.
 */
import { registerRoot } from "@velmora/platform/launch";
import { App } from "./app/App";
import application from "./app/application.json";

registerRoot(application.name, App);
