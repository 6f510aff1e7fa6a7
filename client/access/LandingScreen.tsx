/*
 * Offers the ways into the app before sign-in, depending on whether the device already has a
 * server to talk to. Without one, it offers to create a company and, outside a web deployment, to
 * join a network. Signing in is always offered, but leads on only when there is a server.
 */
import { useNavigate } from 'react-router';
import { toastService } from '../shell/notifications.ts';
import { isWebDeployment, needsServerReadinessCheck, resetToFrontOnlyMode } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { PublicLayout } from './PublicLayout.tsx';

export default function LandingScreen() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const hasServer = needsServerReadinessCheck();

  // The mode is reset before location.assign, because that call loads the page anew instead of
  // changing the route within the running client.
  const joinNetwork = () => {
    resetToFrontOnlyMode();
    location.assign('/work-network?scan=1');
  };
  // With replace, the browser's back button does not return here from the login. Without a server
  // the user stays and gets a hint to choose one.
  const signIn = () => {
    if (hasServer) navigate('/login', { replace: true });
    else toastService.success(t('auth.login.chooseServerTitle'), t('auth.login.chooseServerDesc'));
  };

  return (
    <PublicLayout>
      <section className="card">
        <div>
          <p className="note">{t('auth.public.eyebrow')}</p>
          <h1 className="title">{t('auth.public.headline')}</h1>
          <p>{t('auth.public.subtitle')}</p>
        </div>
        {!hasServer && (
          <Button onClick={() => location.assign('/register')}>{t('auth.public.createCompany')}</Button>
        )}
        {!hasServer && !isWebDeployment() && (
          <Button onClick={joinNetwork}>{t('auth.public.joinNetwork')}</Button>
        )}
        <Button kind="primary" onClick={signIn}>
          {t('auth.public.signIn')}
        </Button>
      </section>
    </PublicLayout>
  );
}
