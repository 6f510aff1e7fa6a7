import { FileText, RotateCw, SlidersHorizontal } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { MayChange } from '../../shell/ui/MayChange.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

interface SetupHeadProps {
  showsInvoices: boolean;
  /** Changes between the invoices and their set-up, once there are both. */
  onSwitch: (() => void) | undefined;
}

export function SetupHead({ showsInvoices, onSwitch }: SetupHeadProps) {
  const { t } = useTexts();
  const { loadInvoicingSetup, saveInvoicingConfiguration, isBusy } = useInvoicing();
  const refresh = t('invoicing.refresh');
  const other = t(showsInvoices ? 'invoicing.advanced' : 'invoicing.invoicesView');
  return (
    <div className="list-head reach">
      <div>
        <h1 className="title">{t('invoicing.title')}</h1>
        <p className="note not-phone">
          {t(showsInvoices ? 'invoicing.invoicesNote' : 'invoicing.setupNote')}
        </p>
      </div>
      <div className="actions">
        <Button
          icon={RotateCw}
          aria-label={refresh}
          title={refresh}
          isBusy={loadInvoicingSetup.isPending}
          onClick={() => loadInvoicingSetup.mutate()}
        >
          <span className="word">{refresh}</span>
        </Button>
        {onSwitch && (
          <Button
            icon={showsInvoices ? SlidersHorizontal : FileText}
            aria-label={other}
            title={other}
            onClick={onSwitch}
          >
            <span className="word">{other}</span>
          </Button>
        )}
        <MayChange resource="settings.additionalSettings">
          <Button kind="primary" isBusy={isBusy} onClick={() => saveInvoicingConfiguration.mutate()}>
            {t('common.save')}
          </Button>
        </MayChange>
      </div>
    </div>
  );
}
