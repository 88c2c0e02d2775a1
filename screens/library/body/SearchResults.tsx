/*
 * Lists search results grouped by document: a row for the document itself, then one for each
 * matching node, which opens the document at that node. Notes about the reach of the search, its
 * failure or a cut-off result form the list's header, and a placeholder stands in when there are
 * no groups. One entry context is made at the top and handed down to the rows, while the disabled
 * state reaches them through React context.
 */
import type { ContentSearchHit } from "@velmora/format";
import {
  Card,
  Description,
  FILL_ROW,
  font,
  padding,
  ROW,
  SheetButton,
  Tappable,
  UiIcon,
} from "@velmora/ui";
import { memo, use } from "react";
import { ActivityIndicator, FlatList, StyleSheet, Text, View } from "react-native";
import { DocumentGlyph } from "../entries/artwork";
import { EntriesDisabled, type EntryContext, useEntryContext } from "../entries/entryMeta";
import { EntryRow } from "../entries/entryViews";
import { isCloudOnly } from "../state/listModel";
import type { SearchResultGroup } from "../state/searchResults";
import type { LibraryProps } from "../state/useLibrary";
import { Placeholder } from "./emptyStates";
import { renderListScroller } from "./renderListScroller";
import { useListFrame } from "./useListFrame";

interface GroupProps {
  group: SearchResultGroup;
  context: EntryContext;
}

function HitRow({ hit, group, context }: GroupProps & { hit: ContentSearchHit }) {
  const { frame, store } = context;
  // Read from context, so a change reaches this row even though the memoised group above it is not
  // given new props.
  const disabled = use(EntriesDisabled);
  const { colors, styles } = frame;
  // The sheet and node go along with the document when it is opened. The test identifier leaves
  // the sheet out, whereas the React key in the group includes it.
  const { documentId, sheetId, nodeId, nodeTitle } = hit;
  // The snippet is shown only when it adds something: after trimming, an empty one or one equal to
  // the node's title is left out. For the title "预算", the snippet " 预算 " gives no second line.
  const snippet = hit.snippet.trim();
  return (
    <Tappable
      frame={frame}
      label={`${nodeTitle}，位于${group.documentTitle}`}
      testID={`jor-search-hit-${documentId}-${nodeId}`}
      disabled={disabled}
      onPress={() => void store.openDocument(documentId, { sheetId, nodeId })}
      style={[own.hit, { borderLeftColor: colors.brand }]}
    >
      <View style={own.hitIcon}>
        <UiIcon name="locate" size={14} color={colors.brand} />
      </View>
      <View style={FILL_ROW}>
        <Text numberOfLines={1} style={[own.hitTitle, { color: colors.textPrimary }]}>
          {nodeTitle}
        </Text>
        {snippet && snippet !== nodeTitle ? (
          <Text numberOfLines={1} style={styles.secondary}>
            {snippet}
          </Text>
        ) : null}
        <Text numberOfLines={1} style={styles.caption}>
          图页：{hit.sheetTitle}
        </Text>
      </View>
    </Tappable>
  );
}

/**
 * Stands in for a group that has no library entry, so only the identifier and title from the
 * search are at hand. It can open the document but offers none of an entry's other details.
 */
function UnlistedRow({ group: { documentId, documentTitle }, context }: GroupProps) {
  const { frame, store } = context;
  const disabled = use(EntriesDisabled);
  return (
    <Tappable
      frame={frame}
      testID={`jor-document-${documentId}`}
      disabled={disabled}
      onPress={() => void store.openDocument(documentId)}
      style={own.unlisted}
    >
      <DocumentGlyph frame={frame} />
      <Text numberOfLines={1} style={[frame.styles.rowTitle, FILL_ROW]}>
        {documentTitle}
      </Text>
    </Tappable>
  );
}

/**
 * The list passes a new renderItem on every render, so memo is what spares unchanged groups. It
 * works only while `group` and `context` keep their identity.
 */
const ResultGroup = memo(function ResultGroup({ group, context }: GroupProps) {
  return (
    <View style={[own.column, own.group]}>
      {group.entry ? (
        <EntryRow entry={group.entry} context={context} />
      ) : (
        <UnlistedRow group={group} context={context} />
      )}
      {group.hits.map((hit) => (
        <HitRow key={`${hit.sheetId}/${hit.nodeId}`} hit={hit} group={group} context={context} />
      ))}
    </View>
  );
});

/**
 * The notes are independent of each other and of the results, so a failed search can show its
 * retry card above groups that were found anyway, or above the empty placeholder.
 */
function SearchNotes({ library: { frame, lists, state, store } }: LibraryProps) {
  // Counts the whole library, not the results: with 12 entries of which 3 are only in the cloud,
  // the note says 3 for every query. At 0 it disappears.
  const cloudOnlyCount = lists.unifiedEntries.filter(isCloudOnly).length;
  return (
    <View style={[own.column, own.notes]}>
      {cloudOnlyCount > 0 && (
        <Text style={frame.styles.caption}>
          检索范围：全部脑图标题与本机节点全文（另有 {cloudOnlyCount} 份仅在云端脑图仅匹配标题）
        </Text>
      )}
      {state.contentSearchError ? (
        <Card frame={frame} tone="danger" style={ROW}>
          <Text role="alert" style={[frame.styles.errorText, FILL_ROW]}>
            {state.contentSearchError}
          </Text>
          <SheetButton
            small
            frame={frame}
            label="重试检索"
            testID="jor-search-retry"
            onPress={store.retryContentSearch}
          />
        </Card>
      ) : null}
      {state.contentTruncated && (
        <Description frame={frame} tone="warning">
          深层节点命中较多，当前展示前 60 条结果，可补充关键词缩小范围。
        </Description>
      )}
    </View>
  );
}

/**
 * Used only while there are no groups, so the spinner does not appear once some results are
 * listed. It also keeps "no match" from being claimed before the content search has ended.
 */
function NoResults({ library: { frame, state } }: LibraryProps) {
  return state.contentSearching ? (
    <Placeholder
      frame={frame}
      artwork={<ActivityIndicator size="small" color={frame.colors.brand} />}
      message="正在检索标题、节点与备注…"
    />
  ) : (
    <Placeholder
      frame={frame}
      artwork={<UiIcon name="search" size={28} color={frame.colors.textSecondary} />}
      title="没有匹配的脑图"
      message="试试更换关键词，或检查文档是否尚未下载到本机。"
    />
  );
}

export function SearchResults({ library }: LibraryProps) {
  // Made once for the list and shared, so the rows do not each build their own.
  const context = useEntryContext(library);
  return (
    <FlatList
      {...useListFrame(library)}
      data={library.lists.searchResults}
      keyExtractor={({ documentId }) => documentId}
      renderScrollComponent={renderListScroller}
      renderItem={({ item }) => <ResultGroup group={item} context={context} />}
      ListHeaderComponent={<SearchNotes library={library} />}
      ListEmptyComponent={<NoResults library={library} />}
      windowSize={7}
    />
  );
}

/**
 * `column` gives the notes and the groups the same centred width, capped at 860. The left margin
 * and border of `hit` set the node rows in under their document.
 */
const own = StyleSheet.create({
  column: { width: "100%", maxWidth: 860, alignSelf: "center" },
  notes: { gap: 8 },
  group: { marginBottom: 8, gap: 6 },
  unlisted: { ...ROW, ...padding(4, 10), gap: 12 },
  hit: { ...padding(12, 6), flexDirection: "row", marginLeft: 21, borderLeftWidth: 2, gap: 8 },
  hitIcon: { paddingTop: 3 },
  hitTitle: font(14, 20, "600"),
});
