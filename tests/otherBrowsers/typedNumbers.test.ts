import { expect, test } from 'vitest';
import '../support/builtClient.ts';
import { aBrowserUser } from '../support/otherBrowsers.ts';
import { address } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/** Steps to every number field: a screen, and the controls that are pressed, set to an option (=) or filled in (:). */
const NUMBER_FIELDS = [
  ['counter', 'Pan', 'Ajustar precio'],
  ['counter', 'Cobrar pedido', 'Cobrar $'],
  ['counter', 'Cobrar pedido', 'Cobrar $', 'Pago dividido'],
  ['counter', 'Dividir producto', 'Personas a crear'],
  ['counter', 'Dividir producto', 'Personas a crear : 2', 'Repartir entre personas'],
  ['counter', 'Cobrar personas', 'Cobrar'],
  ['counter', 'Aceite'],
  ['counter', 'Aceite', 'Dinero'],
  ['counter', 'Cerrar caja'],
  ['closed counter'],
  ['credit-accounts', 'Abonar'],
  ['products', 'Añadir', 'Abrir calculadora de porcentaje'],
  ['products', 'Añadir', 'Unidad base de inventario = Litro', 'Abrir calculadora de costo'],
  ['products', 'Presentaciones'],
  ['products', 'Filtr', 'Campo = Precio'],
  ['inventory-overview', 'Filtr', 'Campo = Stock'],
  ['measurement-units', 'Nueva unidad', 'Permite decimales'],
  ['reserved_quantity'],
  ['reserved_quantity', 'Agregar stock', 'Calcular volumen'],
  ['quotations', 'Nueva'],
  ['operational-cash', 'Comenzar ciclo'],
  ['operational-cash', 'Comenzar ciclo', 'Comenzar ciclo'],
  ['manage-connections', 'Agregar conector'],
  ['manage-connections', 'Agregar conector', 'Tipo = Puerto serial'],
  ['manage-connections', 'Agregar conector', 'Tipo = Simulado'],
  ['organization-settings', 'Facturación', 'Numeracion'],
];

test('text typed into a focused number field replaces the old number completely', async () => {
  const products = ['Aceite', 'Pan'].map(name => ({ name, price: 5000, stock: 100 }));
  const shop = await anOpenShop({ products });
  const { owner, location_id, cash } = shop;
  const [oil = 0, bread = 0] = shop.products;
  await owner.put(`/api/products/${oil}`, { unit: 'L' });
  await shop.lend(bread, 1);
  const registers = [{ name: 'Barra', payment_method_ids: [cash] }];
  const bar = await owner.post('/api/pos-cash/terminals', { location_id, terminal_name: 'Barra', registers });
  const places: Record<string, string> = {
    counter: `pos-sale/${shop.terminal_id}`,
    'closed counter': `pos-sale/${bar.body.data.terminal_id}`,
  };
  const rosa = await aBrowserUser();
  await rosa.open(`${address}/login`);
  await rosa.type('Correo Electrónico', owner.email);
  await rosa.type('Contraseña', owner.password);
  await rosa.press('Iniciar Sesión');
  await rosa.see('Panel de Control');

  for (const [place = '', ...steps] of NUMBER_FIELDS) {
    const way = [place, ...steps].join(', ');
    await rosa.open(`${address}/${places[place] ?? place}`);
    for (const step of steps) {
      const [name = '', sign, text = ''] = step.split(/ ([=:]) /);
      if (sign === '=') await rosa.choose(name, text);
      else if (sign === ':') await rosa.type(name, text);
      else await rosa.press(name);
    }
    await expect.poll(rosa.countNumbers, { message: way }).toBeGreaterThan(0);
    for (let number = 0; number < (await rosa.countNumbers()); number += 1) {
      const typed = [await rosa.typeNumber(number, '12'), await rosa.typeNumber(number, '3')];
      expect(typed, `${way}, number ${number + 1}`).toEqual(['12', '3']);
    }
  }
});
