/*
 * Lays out samples of the client's buttons, fields, field table, choices, badges and notices, with
 * one `Specimen` card for each exported component. The content is fixed, and nothing is loaded or
 * saved. `Cost` and `Choosing` hold state for the controls whose value is passed back to them; the
 * other controls get at most a starting value.
 */
import { KeyRound, Lock, Pencil, Plus, Ruler, ShoppingCart, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button, IconButton } from '../../client/shell/ui/Button.tsx';
import { Checkbox, RadioGroup, Switch } from '../../client/shell/ui/Choices.tsx';
import { SelectField, TextArea, TextField } from '../../client/shell/ui/Field.tsx';
import { cellLabelsOf, type FieldColumn, FieldTable } from '../../client/shell/ui/FieldTable.tsx';
import { AmountField, NumberField } from '../../client/shell/ui/NumberField.tsx';
import { SearchSelect } from '../../client/shell/ui/SearchSelect.tsx';
import { Badge, Notice, Skeleton } from '../../client/shell/ui/Signs.tsx';
import { Specimen } from './Specimen.tsx';

export function Buttons() {
  return (
    <Specimen title="Botones" isWide>
      <div className="row">
        <Button kind="primary" icon={Plus}>
          Añadir Producto
        </Button>
        <Button icon={Ruler}>Unidades</Button>
        <Button kind="soft" icon={ShoppingCart}>
          Vender
        </Button>
        <Button kind="quiet" icon={KeyRound}>
          Recuperar clave
        </Button>
        <Button kind="primary" tone="bad" icon={Trash2}>
          Eliminar
        </Button>
        <Button kind="primary" isBusy>
          Guardando...
        </Button>
        <Button disabled>Actualizar</Button>
        <Button aria-pressed>Todos</Button>
        <IconButton icon={Pencil} label="Editar" />
      </div>
    </Specimen>
  );
}

export function Fields() {
  return (
    <Specimen title="Campos" isWide>
      <div className="form">
        <TextField label="Nombre del producto *" placeholder="Ej: Cafe latte, arroz libra" />
        <TextField label="SKU o codigo" note="Opcional." defaultValue="CAF-250" />
        <TextField label="Correo Electrónico" error="Correo electrónico inválido" defaultValue="maria@" />
        <SelectField label="Unidad base de inventario">
          <option>Kilogramo (kg)</option>
          <option>Unidad (und)</option>
        </SelectField>
        <Cost />
        <NumberField label="Cantidad" defaultValue="1,250" after={<span>kg</span>} />
        <AmountField label="Precio fijo" defaultValue="9800" disabled after={<Lock aria-hidden />} />
        <TextArea label="Notas" placeholder="Descripcion corta, presentacion o datos internos." />
      </div>
    </Specimen>
  );
}

/**
 * A component of its own, so that a change of the amount renders only this field again and not the
 * whole form. The state can be `undefined`, which is what `onAmount` may hand over in place of a
 * number.
 */
function Cost() {
  const [cost, setCost] = useState<number | undefined>(9300);
  return <AmountField label="Costo" amount={cost} onAmount={setCost} />;
}

const DRAWERS = [
  { name: 'Caja principal', sold: '$ 117.200' },
  { name: 'Datáfono', sold: '$ 48.900' },
];
/**
 * The amounts are finished text, so the total is not computed: `$ 166.100` is 117.200 plus 48.900,
 * added by hand, and has to change together with `DRAWERS`. The last column has no total.
 */
const COUNT: FieldColumn<(typeof DRAWERS)[number]>[] = [
  { key: 'name', title: 'Caja', cell: ({ name }) => name, total: 'Totales' },
  { key: 'sold', title: 'Ventas netas', isAmount: true, cell: ({ sold }) => sold, total: '$ 166.100' },
  {
    key: 'counted',
    title: 'Valor que tiene',
    isAmount: true,
    // The label is built from the column title and the name of the drawer, since the same field is
    // repeated in each row.
    cell: ({ name }) => <AmountField {...cellLabelsOf('Valor que tiene', name)} />,
  },
];

export function FieldTables() {
  return (
    <Specimen title="Tabla de campos" isWide>
      <FieldTable columns={COUNT} rows={DRAWERS} keyOf={({ name }) => name} hasTotals />
    </Specimen>
  );
}

/**
 * `as const` keeps the values as literals, from which `Choosing` takes the type of its state:
 * 'all', 'product' or 'service'.
 */
const KINDS = [
  { value: 'all', text: 'Todos' },
  { value: 'product', text: 'Productos' },
  { value: 'service', text: 'Servicios' },
] as const;

/**
 * Holds the numbers 1 to 20,000, to show the search on a long list. It is built once, outside the
 * component, so that renders reuse the same array.
 */
const SIZES = Array.from({ length: 20_000 }, (_, index) => index + 1);
const writeSize = (grams: number) => `Café molido ${grams} g`;

export function Choosing() {
  const [kind, choose] = useState<(typeof KINDS)[number]['value']>('all');
  // Holds the key of the chosen item as text, because `keyOf` is `String`: the item 250 has the
  // key '250' and reads 'Café molido 250 g'. The empty string is the key of no item, so nothing is
  // chosen at first.
  const [size, chooseSize] = useState('');
  return (
    <Specimen title="Elegir">
      <RadioGroup label="Tipo" options={KINDS} value={kind} onChoose={choose} />
      <SearchSelect
        label="Producto"
        placeholder="Busca entre miles"
        items={SIZES}
        keyOf={String}
        textOf={writeSize}
        value={size}
        onChoose={chooseSize}
      />
      <div>
        <Switch label="Imprimir el recibo al cobrar" defaultChecked />
        <Switch label="Vender sin existencias" note="El inventario puede quedar en negativo" />
        <Checkbox label="Efectivo" defaultChecked />
        <Checkbox label="Tarjeta crédito" disabled />
      </div>
    </Specimen>
  );
}

export function Signs() {
  return (
    <Specimen title="Señales">
      <p className="row">
        <Badge>Cubeta x 30</Badge>
        <Badge tone="brand">Servicio</Badge>
        <Badge tone="good">Vigente</Badge>
        <Badge tone="warn">Próximo</Badge>
        <Badge tone="bad">Crítico</Badge>
      </p>
      <Notice tone="warn">Faltan $ 12.400 para cuadrar el pago</Notice>
      <Notice tone="bad">Leche entera bolsa 1 L: necesitas 12 unidad(es), disponible 8.</Notice>
      <Skeleton width="62%" />
      <Skeleton width="31%" />
    </Specimen>
  );
}
