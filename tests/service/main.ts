/*
 * Runs the cloud service on its own, on port 8787 unless PORT is set, and prints e-mail codes to
 * the console.
 */
import { startCloudService } from "./service";

async function main() {
  const service = await startCloudService({ port: Number(process.env.PORT ?? 8787) });
  service.traffic.recording = false;
  service.state.on("email", ({ to, code }) => console.log(`E-mail code for ${to}: ${code}`));
  console.log(`Service base: ${service.base}`);
  console.log("Everything is kept in memory, and is gone when this process ends.");
}

void main();
