// Loaded through Vite once for each device, so that it has its own modules and platform stand-ins.
import { createAppController } from "@/app/controller";
import { InProcessPage } from "../support/inProcessPage";

export function startApplication() {
  const { core, bridge, engine, mount } = createAppController();
  const stop = mount();
  new InProcessPage().load(bridge);
  return { core, actions: engine.get().actions, stop };
}
