import { holdFocusInDialog } from "@velmora/platform/dialog";
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { StyleSheet, View } from "react-native";
import { touches } from "../theme/touches";
import { createOverlayRegistry, type OverlayRegistry } from "./overlayRegistry";

const RegistryContext = createContext<OverlayRegistry | null>(null);

const LAYER = [StyleSheet.absoluteFill, touches["box-none"]];

/** Draws the overlays of everything inside it above its children. */
export function OverlayHostProvider({ children }: { children: ReactNode }) {
  const [registry] = useState(createOverlayRegistry);
  const covered = useSyncExternalStore(registry.subscribe, registry.getHasActive);
  return (
    <RegistryContext value={registry}>
      <View style={styles.host}>
        <View aria-hidden={covered} collapsable={false} style={styles.host}>
          {children}
        </View>
        <Outlet registry={registry} />
      </View>
    </RegistryContext>
  );
}

function Outlet({ registry }: { registry: OverlayRegistry }) {
  const entries = useSyncExternalStore(registry.subscribe, registry.getEntries);
  const top = entries.map(({ active }) => active).lastIndexOf(true);
  useEffect(() => (top >= 0 ? holdFocusInDialog() : undefined), [top]);

  return (
    <View style={LAYER}>
      {entries.map(({ id, node }, index) => (
        <View key={id} aria-hidden={index !== top} collapsable={false} style={LAYER}>
          {node}
        </View>
      ))}
    </View>
  );
}

/** Gives the function that tells how many sheets and stages are open, on any screen. */
export function useOverlayCounter(): () => number {
  const registry = useContext(RegistryContext);
  return useCallback(
    () => registry?.getEntries().filter(({ active }) => active).length ?? 0,
    [registry],
  );
}

interface OverlayPortalProps {
  mounted: boolean;
  active: boolean;
  children: ReactNode;
}

/** Has its content drawn by the host, so the content sees no context of the screen around it. */
export function OverlayPortal({ mounted, active, children }: OverlayPortalProps) {
  const registry = useContext(RegistryContext);
  const id = useId();
  useLayoutEffect(() => {
    if (mounted) registry?.upsert(id, active, children);
    else registry?.remove(id);
  }, [registry, id, mounted, active, children]);
  useLayoutEffect(() => () => registry?.remove(id), [registry, id]);

  return mounted && !registry ? <View style={LAYER}>{children}</View> : null;
}

// A sheet that slides in from beyond an edge must not give a browser something to scroll to.
const styles = StyleSheet.create({ host: { flex: 1, overflow: "hidden" } });
