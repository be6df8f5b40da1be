import { expect, it } from 'vitest';
import { createTestApp } from '../stores/testing';
import { OWN_TAB, useOwnTab } from './useOwnTab';
import { useTabsStore } from './useTabsStore';

const tabs = useTabsStore();

it('can show another record in the same tab, which keeps its unsaved changes', () => {
  const opened = tabs.openKardex('rice', 'Kardex · Arroz');
  const app = createTestApp({ render: () => null });
  app.provide(OWN_TAB, opened?.id ?? '');
  const own = app.runWithContext(() => useOwnTab<'kardex'>());
  tabs.openTool('caja');

  own.setDirty(true);
  own.setData({ productId: 'sugar', name: 'Azúcar' }, 'Kardex · Azúcar');
  expect(tabs.openKardex('sugar', 'Kardex · Azúcar')).toBe(opened);
  expect(opened).toMatchObject({ title: 'Kardex · Azúcar', dirty: true });
  expect(tabs.openKardex('rice', 'Kardex · Arroz')).not.toBe(opened);
});
