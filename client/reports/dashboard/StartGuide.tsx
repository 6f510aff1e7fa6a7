import { CreditCard, MonitorSmartphone, Package, ShoppingCart, X } from 'lucide-react';
import { Link } from 'react-router';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import '../../shell/ui/figures.css';

const DISMISSED_KEY = 'lumidora:startGuideDismissed';

const STEPS = [
  { name: 'products', icon: Package, path: '/products', resources: ['products'] },
  { name: 'terminals', icon: MonitorSmartphone, path: '/pos-terminals', resources: ['posTerminals'] },
  { name: 'payments', icon: CreditCard, path: '/payment-methods', resources: ['paymentMethods'] },
  { name: 'sell', icon: ShoppingCart, path: '/pos-terminals', resources: ['posOrders', 'posTerminals'] },
] as const;

/** Links to the first steps, for a shop without any sale. */
export function StartGuide() {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const [dismissed, setDismissed] = usePersistentState(DISMISSED_KEY, 0);
  const steps = STEPS.filter(({ resources }) => resources.some(resource => hasPermission(resource, 'read')));
  if (dismissed === 1 || steps.length === 0) return null;
  return (
    <section className="card start-guide">
      <header className="card-head">
        <div>
          <p className="note">{t('startGuide.eyebrow')}</p>
          <h2>{t('startGuide.title')}</h2>
        </div>
        <IconButton icon={X} label={t('startGuide.hide')} onClick={() => setDismissed(1)} />
      </header>
      <nav className="figures" aria-label={t('startGuide.eyebrow')}>
        {steps.map(({ name, icon: Icon, path }) => (
          <Link key={name} to={path} className="with-sign">
            <Icon aria-hidden />
            <span>
              {t(`startGuide.steps.${name}`)}
              <small className="note">{t(`startGuide.notes.${name}`)}</small>
            </span>
          </Link>
        ))}
      </nav>
    </section>
  );
}
