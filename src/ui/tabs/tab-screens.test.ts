import { expect, it } from 'vitest';
import { TAB_KINDS, type TabKind } from './tab-kinds';
import type { Tab } from './tab-model';
import { screenOf } from './tab-screens';

it('every kind of tab has its screen', () => {
  const files = Object.keys(import.meta.glob('../pos/**/*.vue'));
  const names = new Set(files.map((path) => path.slice(path.lastIndexOf('/') + 1, -'.vue'.length)));
  const missing = (Object.keys(TAB_KINDS) as TabKind[])
    .map((kind) => screenOf({ id: 't1', kind, type: 'doc', icon: '', title: '', dirty: false } as Tab, 'admin').name)
    .filter((name) => !names.has(name));
  expect(missing).toEqual([]);
});
