import { QueryClientProvider } from '@tanstack/react-query';
import { lazy, Suspense } from 'react';
import { BrowserRouter, Route, Routes, useLocation } from 'react-router';
import { AppUpdate } from './AppUpdate.tsx';
import { ToastViewport } from './Notifications.tsx';
import { usePageTitle } from './pageTitle.ts';
import { useProfileRefresh } from './profileRefresh.ts';
import { queryClient } from './queryClient.ts';
import { ScreenLoadingFallback } from './ScreenLoadingFallback.tsx';
import { StartUpScreen } from './StartUpScreen.tsx';
import { useServerReadiness } from './serverReadiness.ts';
import { useSession } from './session.ts';
import { openShopTexts } from './texts/useTexts.ts';

const LandingScreen = lazy(() => import('../access/LandingScreen.tsx'));
const LoginScreen = lazy(() => import('../access/LoginScreen.tsx'));
const RegisterScreen = lazy(() => import('../access/RegisterScreen.tsx'));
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
      <AppUpdate />
    </QueryClientProvider>
  );
}

function View() {
  const session = useSession();
  const readiness = useServerReadiness();
  const { pathname } = useLocation();
  usePageTitle();
  useProfileRefresh();
  const isPublicVisit = !session && PUBLIC_PATHS.includes(pathname);
  if (readiness.state !== 'ready' && !isPublicVisit) return <StartUpScreen {...readiness} />;
  return (
    <Suspense fallback={<ScreenLoadingFallback />}>
      {session ? <AuthenticatedRoutes /> : <PublicRoutes />}
    </Suspense>
  );
}

const PublicRoutes = () => (
  <Routes>
    <Route path="/" element={<LandingScreen />} />
    <Route path="/register" element={<RegisterScreen />} />
    <Route path="*" element={<LoginScreen />} />
  </Routes>
);
