import {
  Building2,
  Check,
  ChevronLeft,
  ChevronRight,
  FileCheck,
  FlaskConical,
  Hash,
  KeyRound,
  Lock,
  type LucideIcon,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { classes } from '../../shell/ui/classes.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { Tabs } from '../../shell/ui/Tabs.tsx';
import { CredentialsStep } from './CredentialsStep.tsx';
import { type InvoicingStep, invoicingSetupSteps } from './configuration.ts';
import { IssuerFields } from './IssuerFields.tsx';
import { NumberingStep } from './NumberingStep.tsx';
import { SentStep } from './SentStep.tsx';
import { SetupSection } from './SetupSection.tsx';
import { TestsStep } from './TestsStep.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

const STEPS: Record<InvoicingStep, { icon: LucideIcon; panel: ComponentType }> = {
  company: { icon: Building2, panel: CompanyStep },
  dian: { icon: KeyRound, panel: CredentialsStep },
  numbering: { icon: Hash, panel: NumberingStep },
  tests: { icon: FlaskConical, panel: TestsStep },
  sent: { icon: FileCheck, panel: SentStep },
};

/**
 * Steps to the first accepted invoice. All can be opened, but the last two are disabled until the others are complete.
 */
export function SetupSteps() {
  const { t } = useTexts();
  const { step, goTo } = useInvoicingContext();
  return (
    <div className="way">
      <Tabs
        label={t('invoicing.steps.title')}
        look="road"
        panel="parts"
        tabs={invoicingSetupSteps.map(name => ({
          name,
          text: <StepName step={name} />,
          content: <StepPanel step={name} />,
        }))}
        open={step}
        onOpen={goTo}
      />
    </div>
  );
}

function StepPanel({ step }: { step: InvoicingStep }) {
  const { t } = useTexts();
  const { goTo } = useInvoicingContext();
  const { panel: Panel } = STEPS[step];
  const position = invoicingSetupSteps.indexOf(step);
  const [previous, next] = [invoicingSetupSteps[position - 1], invoicingSetupSteps[position + 1]];
  return (
    <>
      <Panel />
      <div className="whole">
        <div className="with-sign">
          <Button icon={ChevronLeft} disabled={!previous} onClick={() => previous && goTo(previous)}>
            {t('common.previous')}
          </Button>
          <Button className="onward" disabled={!next} onClick={() => next && goTo(next)}>
            {t('common.next')}
            <ChevronRight aria-hidden />
          </Button>
        </div>
      </div>
    </>
  );
}

function StepName({ step }: { step: InvoicingStep }) {
  const { t } = useTexts();
  const { missing, isReady } = useInvoicingContext();
  const needsOthers = step === 'tests' || step === 'sent';
  const isLocked = needsOthers && !isReady;
  const count = missing.filter(({ fixStep }) => fixStep === step).length;
  const isDone = !needsOthers && count === 0;
  const Icon = isLocked ? Lock : isDone ? Check : STEPS[step].icon;
  return (
    <>
      <span className={classes('picture', isDone && 'good')}>
        <Icon aria-hidden />
      </span>
      <span className="name">
        {t(`invoicing.steps.${step}`)} {count > 0 && <Badge tone="bad">{count}</Badge>}
        {isLocked && <Badge>{t('invoicing.steps.locked')}</Badge>}
      </span>
      <span className="note">{t(`invoicing.stepNotes.${step}`)}</span>
    </>
  );
}

function CompanyStep() {
  const { t } = useTexts();
  return (
    <SetupSection layout="form" title={t('invoicing.parts.company')}>
      <IssuerFields hasType />
    </SetupSection>
  );
}
