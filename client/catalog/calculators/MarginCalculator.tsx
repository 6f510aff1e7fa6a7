import { useState } from 'react';
import { useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { DetailsList } from '../../shell/ui/DetailsList.tsx';
import { AmountField, NumberField } from '../../shell/ui/NumberField.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { Calculator, type CalculatorPanelProps } from './Calculator.tsx';
import { suggestPrice } from './calculations.ts';
import '../../shell/ui/figures.css';

const SUGGESTED_PERCENTAGES = [10, 20, 30, 40];

/** Percentage of the last product, which is suggested for the next one. */
let lastPercentage = 20;

interface MarginCalculatorProps extends CalculatorPanelProps {
  /** The cost price in the form. */
  cost: number | undefined;
  onUse: (price: number, baseCost: number) => void;
}

/** Calculates the selling price that adds a percentage to the cost. */
export function MarginCalculator({ cost, onUse, ...place }: MarginCalculatorProps) {
  const { t } = useTexts();
  const writePrice = useUnitPrice();
  const [typed, setTyped] = useState({ baseCost: cost, cost });
  const [percentage, setPercentage] = useState<number | undefined>(lastPercentage);
  const choosePercentage = (chosen: number | undefined) => {
    setPercentage(chosen);
    if (chosen !== undefined && !Number.isNaN(chosen)) lastPercentage = chosen;
  };
  // A closed calculator forgets the typed base cost, unless the form has none.
  if (!place.isOpen && cost !== undefined && typed.baseCost !== cost) setTyped({ baseCost: cost, cost });
  // A new cost in the form replaces the one that was typed here while the form had the old one.
  const baseCost = cost !== undefined && cost !== typed.cost ? cost : typed.baseCost;
  const base = baseCost ?? cost ?? 0;
  const { price, profit } = suggestPrice(base, percentage ?? 0);
  const usualNote = base === (cost ?? 0) ? 'marginNote' : 'changesCost';
  return (
    <Calculator
      {...place}
      title={t('modals.product.calculator.title')}
      note={t(`modals.product.calculator.${price === undefined ? 'belowCents' : usualNote}`)}
      applyLabel={t('modals.product.calculator.usePrice')}
      result={price}
      onUse={result => onUse(result, base)}
    >
      <AmountField
        label={t('modals.product.calculator.baseCost')}
        placeholder={writeAmount(cost ?? 0)}
        amount={baseCost}
        onAmount={baseCost => setTyped({ baseCost, cost })}
      />
      <NumberField
        label={t('modals.product.calculator.profit')}
        placeholder="20"
        after={<span>%</span>}
        kind="percentage"
        isSigned
        amount={percentage}
        onAmount={choosePercentage}
      />
      <div className="whole">
        <RadioGroup
          label={t('modals.product.calculator.profit')}
          value={`${percentage}`}
          onChoose={chosen => choosePercentage(Number(chosen))}
          options={SUGGESTED_PERCENTAGES.map(each => ({ value: `${each}`, text: `${each}%` }))}
        />
      </div>
      <DetailsList
        className="figures whole"
        details={[
          [t('modals.product.calculator.price'), writePrice(price)],
          [t('modals.product.calculator.profit'), writePrice(profit)],
        ]}
      />
    </Calculator>
  );
}
