import type { DocumentNode } from "@velmora/format";
import { childrenByParent, withDescendants } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";

/** The topics whose title holds the search text, in any letter case. A blank search keeps all. */
export function searchTitles(nodes: readonly DocumentNode[], search: string) {
  const query = search.trim().toLocaleLowerCase();
  return query
    ? nodes.filter(({ title }) =>
        stripInlineMarkdownText(title).toLocaleLowerCase().includes(query),
      )
    : nodes;
}

/** The topics that could become the parent of the moving ones: all but those and their descendants. */
export function moveTargets(nodes: readonly DocumentNode[], movingIds: readonly string[]) {
  const moving = withDescendants(movingIds, childrenByParent(nodes));
  return nodes.filter(({ id }) => !moving.has(id));
}
