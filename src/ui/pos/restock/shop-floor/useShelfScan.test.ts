import { expect, it } from 'vitest';
import { ref } from 'vue';
import { openPurchasingWindow } from '../../purchasing/testing';
import { useShelfScan } from './useShelfScan';

it('the whole list is back once the scanned product has been brought', async () => {
  const { openScreen, knownProduct } = await openPurchasingWindow();
  await knownProduct('leche', { name: 'Leche', gtin: '7750182000505' });
  const listed = ref(['leche', 'arroz']);
  const scan = await openScreen('reponer-tienda', undefined, () => useShelfScan((id) => listed.value.includes(id)));
  scan.look('7750182000505');
  expect(scan.only?.name).toBe('Leche');
  listed.value = ['arroz'];
  expect(scan.only).toBeUndefined();
});
