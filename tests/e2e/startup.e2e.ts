import { expect, test } from "@playwright/test";

test("a first start shows the seed map, and a new map is there after a reload", async ({
  page,
}) => {
  const rows = page.getByTestId(/^jor-document-/);
  await page.goto("/");
  await expect(rows).toHaveText([/项目梳理/]);

  await page.getByTestId("jor-new").click();
  await expect(page.getByText("正在打开脑图…")).toHaveCount(0);
  await page.reload();
  await expect(rows).toHaveCount(2);
});
