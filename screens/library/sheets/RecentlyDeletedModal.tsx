import type { TrashEntry } from "@velmora/model";
import { SheetShell } from "@velmora/ui";
import { TrashItemsList } from "../body/TrashItemsList";
import type { LibrarySheetProps } from "./sheetProps";

interface RecentlyDeletedModalProps extends Omit<LibrarySheetProps, "model" | "reducedMotion"> {
  items: readonly TrashEntry[];
  reducedMotion?: boolean;
}

/** The trash as a sheet, for a host that cannot show it inline as the library does. */
export function RecentlyDeletedModal({ items, actions, ...shell }: RecentlyDeletedModalProps) {
  const subtitle =
    items.length > 0 ? `共 ${items.length} 份文档，可恢复或彻底清除` : "已删除的文档会暂存于此";
  return (
    <SheetShell {...shell} title="回收站" subtitle={subtitle} testID="jor-trash-modal">
      <TrashItemsList items={items} actions={actions} frame={shell.frame} />
    </SheetShell>
  );
}
