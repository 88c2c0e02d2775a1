/*
 * Builds the native stack, with the library at the bottom and the document route above it, and
 * places the photo flow and the sheets beside the navigator. useShell is given the function that
 * brings up the document route. In return the navigator's events go to RouteClosing: state changes
 * tell which routes are gone, and transitions tell which have finished sliding. Its closing keys
 * come back here to hold off touches until the slide is over.
 */
import {
  DarkTheme,
  DefaultTheme,
  NavigationContainer,
  type Theme,
  useNavigationContainerRef,
} from "@react-navigation/native";
import { createNativeStackNavigator } from "@react-navigation/native-stack";
import { isDarkColors, MOTION_MS } from "@velmora/tokens";
import { perPalette, useLatched } from "@velmora/ui";
import { useSyncExternalStore } from "react";
import { DocumentRoute, type ShellRoutes } from "./DocumentRoute";
import { HostedPhotoFlow, HostedSheets } from "./HostedSheets";
import { LibraryRoute } from "./LibraryRoute";
import { useOpenedDocument } from "./useModel";
import { type PresentationProps, useShell } from "./useShell";

const Stack = createNativeStackNavigator<ShellRoutes>();

/**
 * The spread keeps the base theme's dark flag and its other settings, but colors replaces the base
 * object as a whole, so all six have to be given.
 */
const navigationThemeOf = perPalette((colors): Theme => {
  const { brand, canvas, textPrimary, border } = colors;
  return {
    ...(isDarkColors(colors) ? DarkTheme : DefaultTheme),
    colors: {
      primary: brand,
      background: canvas,
      card: canvas,
      text: textPrimary,
      border,
      notification: brand,
    },
  };
});

/** The application's screens: the library, and over it the editor of the open document. */
export function MobilePresentation(props: PresentationProps) {
  const container = useNavigationContainerRef<ShellRoutes>();
  const { hosted, editor } = useShell(props, () => {
    // The container can't navigate before it is ready. If the document route is already on top,
    // nothing is pushed, since the new document reaches that route as a prop.
    if (container.isReady() && container.getCurrentRoute()?.name !== "Document") {
      container.navigate("Document");
    }
  });
  const { liveModel, frame, reducedMotion } = hosted;
  const { routes } = hosted.shell;
  // One list serves both screens: any key in it makes the library inert, and a document route
  // finds its own key there to learn that it is closing.
  const closingKeys = useSyncExternalStore(
    routes.closingRouteKeys.subscribe,
    routes.closingRouteKeys.get,
  );
  // The editor slides out with its content, although its document may be closed already.
  const document = useLatched(useOpenedDocument(liveModel));

  return (
    <NavigationContainer
      ref={container}
      theme={navigationThemeOf(frame.colors)}
      documentTitle={{ enabled: false }}
      onStateChange={(state) =>
        routes.routesChanged(state?.routes.map(({ key }) => key) ?? [], reducedMotion)
      }
    >
      <Stack.Navigator
        screenOptions={{
          headerShown: false,
          animation: reducedMotion ? "none" : "slide_from_right",
          animationDuration: MOTION_MS.pageEnter,
          contentStyle: frame.styles.screen,
        }}
      >
        <Stack.Screen
          name="Library"
          listeners={{
            // Once the library has fully appeared, a removed document route must be out of sight,
            // even if its own end event never came. This lets RouteClosing finish it without
            // waiting for the fallback timer.
            transitionEnd: ({ data }) => {
              if (!data.closing) routes.libraryShown();
            },
          }}
        >
          {() => <LibraryRoute {...hosted} inert={closingKeys.length > 0} />}
        </Stack.Screen>
        <Stack.Screen
          name="Document"
          options={{ gestureEnabled: false }}
          listeners={({ route: { key } }) => ({
            // Touches are held off only if the route's record allows leaving; an opening
            // transition takes the hold back.
            transitionStart: ({ data }) =>
              data.closing ? routes.closingStarted(key) : routes.stays(key),
            // The end of the slide is half of what closing needs. The document is closed when
            // onStateChange has also reported the route as gone, whichever comes first.
            transitionEnd: ({ data }) =>
              data.closing ? routes.closingEnded(key) : routes.stays(key),
            gestureCancel: () => routes.stays(key),
          })}
        >
          {(screen) => (
            <DocumentRoute
              {...screen}
              routes={routes}
              nativeClosing={closingKeys.includes(screen.route.key)}
              document={document}
              editor={editor}
            />
          )}
        </Stack.Screen>
      </Stack.Navigator>
      <HostedPhotoFlow {...hosted} />
      <HostedSheets {...hosted} />
    </NavigationContainer>
  );
}
