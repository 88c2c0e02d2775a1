/*
 * Draws the library's search field, with its query held in the shared state and only the focus
 * kept locally. Each keystroke goes to store.setSearchQuery and comes back as the field's value,
 * so the store decides what is shown.
 */
import { TextField, type TextFieldInstance } from "@velmora/platform/TextField";
import { fieldLook, IconButton, UiIcon } from "@velmora/ui";
import { useRef, useState } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import type { LibraryProps } from "../state/useLibrary";

/**
 * Serves as placeholder and as spoken label, because the placeholder disappears once something is
 * typed.
 */
const PROMPT = "搜索文档标题、本机节点与备注";

export function SearchBar({ library, style }: LibraryProps & { style?: StyleProp<ViewStyle> }) {
  const { frame, state, store, controlsDisabled } = library;
  const { colors, styles } = frame;
  const searchInputRef = useRef<TextFieldInstance>(null);
  // Only recolours the border; the search itself does not depend on it.
  const [focused, setFocused] = useState(false);

  // An empty query removes the clear button from the tree, so the focus is handed to the field and
  // typing can go on at once.
  function clear() {
    store.setSearchQuery("");
    searchInputRef.current?.focus();
  }

  return (
    <View style={[styles.librarySearch, own.bar, focused && { borderColor: colors.focus }, style]}>
      <View style={styles.searchGlyph}>
        <UiIcon name="search" size={18} color={colors.textSecondary} />
      </View>
      <TextField
        {...fieldLook(frame)}
        ref={searchInputRef}
        aria-label={PROMPT}
        placeholder={PROMPT}
        testID="jor-library-search"
        value={state.searchQuery}
        onChangeText={store.setSearchQuery}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        waiting={controlsDisabled}
        returnKeyType="search"
        autoCorrect={false}
        clearButtonMode="never"
        disableFullscreenUI
        style={[styles.librarySearchInput, own.input]}
      />
      {state.searchQuery !== "" && (
        <IconButton
          compact
          frame={frame}
          name="close"
          size={17}
          label="清除搜索"
          testID="jor-library-clear-search"
          disabled={controlsDisabled}
          onPress={clear}
        />
      )}
    </View>
  );
}

/**
 * The zero margins cancel those the shared librarySearch style may set. The caller's style is
 * applied after these and can still change them.
 */
const own = StyleSheet.create({
  bar: { flex: 1, minHeight: 44, marginHorizontal: 0, marginTop: 0, marginBottom: 0 },
  input: { minHeight: 42, paddingRight: 6, fontSize: 14 },
});
