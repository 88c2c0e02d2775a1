import { expect, test } from "@playwright/test";

test("a second tab waits until the first is closed", async ({ context }) => {
  const first = await context.newPage();
  await first.goto("/");
  await expect(first.getByTitle("文档引擎")).toBeAttached();

  const second = await context.newPage();
  await second.goto("/");
  await expect(second.getByTestId("jor-launch-notice")).toContainText("另一个标签页");
  await expect(second.getByTitle("文档引擎")).toHaveCount(0);

  await first.close();
  await expect(second.getByTitle("文档引擎")).toBeAttached();
  await expect(second.getByTestId("jor-launch-notice")).toHaveCount(0);
});
