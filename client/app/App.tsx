import { QueryClientProvider } from '@tanstack/react-query';
import { Activity, type ComponentType, lazy, Suspense, useEffect } from 'react';
import { BrowserRouter, Route, Routes, useLocation } from 'react-router';
import { queryClient } from '../shell/queryClient.ts';
import { ScreenBoundary } from '../shell/ScreenBoundary.tsx';
import { useProfileRefresh } from '../shell/session/profileRefresh.ts';
import { useIsSignedIn, userKeyOf, useSession } from '../shell/session/session.ts';
import { AppUpdate } from '../shell/start/AppUpdate.tsx';
import { getDesktopBridge } from '../shell/start/desktopBridge.ts';
import { StartUpScreen } from '../shell/start/StartUpScreen.tsx';
import { useServerReadiness } from '../shell/start/serverReadiness.ts';
import { ToastViewport } from '../shell/ToastViewport.tsx';
import { openTexts } from '../shell/texts/useTexts.ts';
import { usePageTitle } from './usePageTitle.ts';

/** A lazy screen that loads its texts together with its code. */
const lazyWith = (texts: Parameters<typeof openTexts>[0], load: () => Promise<{ default: ComponentType }>) =>
  lazy(async () => {
    await openTexts(texts);
    return load();
  });

const loadLoginScreen = () => import('../access/LoginScreen.tsx');
const LandingScreen = lazy(() => import('../access/LandingScreen.tsx'));
const LoginScreen = lazy(loadLoginScreen);
const RegisterScreen = lazy(() => import('../access/RegisterScreen.tsx'));
const WorkNetworkScreen = lazyWith('device', () => import('../access/network/WorkNetworkScreen.tsx'));
const DownloadScreen = lazyWith('device', () => import('../access/DownloadScreen.tsx'));
const AuthenticatedRoutes = lazyWith('signedIn', () => import('./frame/AuthenticatedRoutes.tsx'));

// Renders nothing if its code fails to load: no error boundary surrounds the bar, so the whole page would fail.
const DesktopWindowFrame = lazy(async () => {
  try {
    await openTexts('signedIn');
    return await import('./window/DesktopWindowFrame.tsx');
  } catch {
    return { default: () => <></> };
  }
});

/** Paths whose screens are shown before the server responds, as long as no user is signed in. */
const PUBLIC_PATHS = ['/', '/login', '/register', '/work-network', '/download'];

export function App() {
  return (
    <QueryClientProvider client={queryClient}>
      <BrowserRouter>
        <View />
      </BrowserRouter>
      <ToastViewport />
    </QueryClientProvider>
  );
}

function View() {
  const session = useSession();
  const isSignedIn = useIsSignedIn();
  const readiness = useServerReadiness();
  const { pathname } = useLocation();
  usePageTitle();
  useProfileRefresh();

  // A successful sign-in shows that the server responds, although the readiness check had given up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a server that is given up later stays so
  useEffect(() => {
    if (isSignedIn && readiness.state === 'failed') readiness.retry();
  }, [isSignedIn]);

  // Loaded before the session expires: after an update, the server no longer has this page's files.
  useEffect(() => {
    if (isSignedIn) loadLoginScreen().catch(console.error);
  }, [isSignedIn]);

  const isReady = readiness.state === 'ready';
  const isPublicVisit = !isSignedIn && PUBLIC_PATHS.includes(pathname);
  return (
    <>
      {getDesktopBridge() && (
        <Suspense>
          <DesktopWindowFrame />
        </Suspense>
      )}
      {isReady || isPublicVisit ? (
        <>
          {session && (
            <Activity key={userKeyOf(session.user)} mode={isSignedIn ? 'visible' : 'hidden'}>
              <ScreenBoundary>
                <AuthenticatedRoutes />
              </ScreenBoundary>
            </Activity>
          )}
          {!isSignedIn && (
            <ScreenBoundary>
              <PublicRoutes />
            </ScreenBoundary>
          )}
        </>
      ) : (
        <StartUpScreen {...readiness} />
      )}
      <AppUpdate isServerReady={isReady} />
    </>
  );
}

const PublicRoutes = () => (
  <Routes>
    <Route path="/" element={<LandingScreen />} />
    <Route path="/register" element={<RegisterScreen />} />
    <Route path="/work-network" element={<WorkNetworkScreen />} />
    <Route path="/download" element={<DownloadScreen />} />
    <Route path="*" element={<LoginScreen />} />
  </Routes>
);
