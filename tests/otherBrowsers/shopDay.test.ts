import { test } from 'vitest';
import '../support/builtClient.ts';
import { aBrowserUser } from '../support/otherBrowsers.ts';
import { address, signIn } from '../support/server.ts';
import { aShop } from '../support/shop.ts';

test('a shop registers, sells, gives credit, cancels, counts and signs out, and Back does not return to it', async () => {
  const rosa = await aBrowserUser();
  await rosa.open(`${address}/register`);
  await rosa.type('Nombre Completo', 'Rosa Díaz');
  await rosa.type('Nombre de Usuario', 'rosa');
  await rosa.press('Siguiente');
  await rosa.type('Nombre de la compañía', 'Tienda La Esquina');
  await rosa.press('Siguiente');
  await rosa.type('Correo Electrónico', 'rosa@tienda.example');
  await rosa.type('Contraseña', 'secreto-1');
  await rosa.type('Confirmar Contraseña', 'secreto-1');
  await rosa.press('Crear Cuenta');
  await rosa.see('Bienvenido/a de Nuevo');
  await rosa.type('Correo Electrónico', 'rosa@tienda.example');
  await rosa.type('Contraseña', 'secreto-2');
  await rosa.press('Iniciar Sesión');
  await rosa.see('Correo o contraseña incorrectos');
  await rosa.typeAndEnter('secreto-1');
  await rosa.see('Panel de Control');

  const owner = await signIn('rosa@tienda.example', 'secreto-1');
  const { location_id, cash } = await aShop({ owner, products: [{ name: 'Arroz', price: 4600 }] });
  const { terminal_id } = (
    await owner.post('/api/pos-cash/terminals', {
      ...{ location_id, terminal_name: 'Mostrador' },
      registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
    })
  ).body.data;
  await rosa.open(`${address}/pos-sale/${terminal_id}`);
  await rosa.type('Cajón · Base', '50.000');
  await rosa.press('Abrir caja');

  await rosa.press('Arroz');
  await rosa.press('Cobrar pedido');
  await rosa.press('Cobrar $');
  await rosa.type('Recibido para cambio', '5.000');
  await rosa.see('Cambio $ 400');
  await rosa.press('Cobrar');
  await rosa.see('TOTAL:');
  await rosa.press('Cerrar');

  await rosa.press('Arroz');
  await rosa.press('Cobrar pedido');
  await rosa.press('Fiar $');
  await rosa.press('Nuevo');
  await rosa.type('Nombre', 'Vecina');
  await rosa.press('Crear');
  await rosa.see('Vecina');
  await rosa.press('Fiar $');
  await rosa.see('TOTAL:');
  await rosa.press('Cerrar');

  await rosa.press('Cerrar caja');
  await rosa.type('Cajón · Efectivo · Valor que tiene', '4.500');
  await rosa.see('falta $ 100');
  await rosa.press('Cerrar caja');
  await rosa.see('Abrir caja');

  // In a narrow window, rows have a button that shows all columns.
  await rosa.open(`${address}/stock-movements`);
  await rosa.press('Ver');
  await rosa.see('Todos los datos');

  await rosa.open(`${address}/pos-orders`);
  await rosa.press('Anular venta');
  await rosa.see('¿Seguro que quieres anular');
  await rosa.press('Anular venta');
  await rosa.see('Cancelado');
  await rosa.press('Cerrar Sesión');
  await rosa.see('Bienvenido/a de Nuevo');
  await rosa.goBack();
  await rosa.see('Bienvenido/a de Nuevo');
  await rosa.goBack();
  await rosa.see('Bienvenido/a de Nuevo');
});
