import { QueryClientProvider } from '@tanstack/react-query';
import { lazy, useEffect } from 'react';
import { BrowserRouter, Route, Routes, useLocation } from 'react-router';
import { ToastViewport } from '../shell/Notifications.tsx';
import { queryClient } from '../shell/queryClient.ts';
import { ScreenPlace } from '../shell/ScreenPlace.tsx';
import { useProfileRefresh } from '../shell/session/profileRefresh.ts';
import { useSession } from '../shell/session/session.ts';
import { AppUpdate } from '../shell/start/AppUpdate.tsx';
import { DesktopTerminalSwitchListener } from '../shell/start/DesktopTerminalSwitchListener.ts';
import { StartUpScreen } from '../shell/start/StartUpScreen.tsx';
import { useServerReadiness } from '../shell/start/serverReadiness.ts';
import { openShopTexts } from '../shell/texts/useTexts.ts';
import { usePageTitle } from './pageTitle.ts';

const LandingScreen = lazy(() => import('../access/LandingScreen.tsx'));
const LoginScreen = lazy(() => import('../access/LoginScreen.tsx'));
const RegisterScreen = lazy(() => import('../access/RegisterScreen.tsx'));
const PublicLaterScreen = lazy(() => import('../access/PublicLaterScreen.tsx'));
const AuthenticatedRoutes = lazy(async () => {
  await openShopTexts();
  return import('./frame/AuthenticatedRoutes.tsx');
});

/** What a visitor sees at once, whether or not the server answers yet. */
const PUBLIC_PATHS = ['/', '/login', '/register', '/work-network', '/download'];

export function App() {
  return (
    <QueryClientProvider client={queryClient}>
      <BrowserRouter>
        <View />
      </BrowserRouter>
      <ToastViewport />
      <DesktopTerminalSwitchListener />
    </QueryClientProvider>
  );
}

function View() {
  const session = useSession();
  const readiness = useServerReadiness();
  const { pathname } = useLocation();
  usePageTitle();
  useProfileRefresh();

  // Whoever signs in has reached the server, though it had been given up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a server that is given up later stays so
  useEffect(() => {
    if (session && readiness.state === 'failed') readiness.retry();
  }, [session]);

  const isReady = readiness.state === 'ready';
  const isPublicVisit = !session && PUBLIC_PATHS.includes(pathname);
  return (
    <>
      {isReady || isPublicVisit ? (
        <ScreenPlace key={session ? 'shop' : 'door'}>
          {session ? <AuthenticatedRoutes /> : <PublicRoutes />}
        </ScreenPlace>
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
    <Route path="/work-network" element={<PublicLaterScreen />} />
    <Route path="/download" element={<PublicLaterScreen />} />
    <Route path="*" element={<LoginScreen />} />
  </Routes>
);
