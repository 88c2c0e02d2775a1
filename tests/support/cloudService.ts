import { onTestFinished } from "vitest";
import { type CloudService, startCloudService } from "../service/service";

/** A stand-in service of the running test's own, which ends with it. */
export async function serviceForTest(): Promise<CloudService> {
  const service = await startCloudService();
  onTestFinished(service.close);
  return service;
}
