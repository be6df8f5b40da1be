import { beforeEach, expect, it } from 'vitest';
import { prompt, promptCancel, promptConfirm, usePromptState } from '../composables/usePrompt';
import { NAV_GROUPS } from './nav-groups';
import { useTabActions } from './useTabActions';
import { useTabsStore } from './useTabsStore';

const tabs = useTabsStore();
const actions = useTabActions();
const dialog = usePromptState();
const entry = (kind: string) => {
  const found = NAV_GROUPS.flatMap(({ items }) => items).find((item) => item.kind === kind);
  if (!found) throw new Error(kind);
  return found;
};

beforeEach(() => {
  promptCancel();
  actions.resetWorkspace();
});

it('asks before a tab with unsaved work closes', async () => {
  const id = tabs.activeId ?? '';
  tabs.setDirty(id, true);
  const refused = actions.close(id);
  expect(dialog).toMatchObject({ open: true, title: '¿Cerrar esta pestaña?', cancelLabel: 'Seguir editando' });
  promptCancel();
  await refused;
  expect(tabs.tabs).toHaveLength(1);
  const agreed = actions.close(id);
  promptConfirm();
  await agreed;
  expect(tabs.tabs).toHaveLength(0);
});

it('says that there are too many tabs, but only if a new one is needed', () => {
  for (let i = 0; i < 15; i++) tabs.newDoc('producto');
  actions.launch({ type: 'doc', kind: 'venta' });
  expect(dialog).toMatchObject({ open: true, title: 'Demasiadas pestañas', soloAviso: true });
  expect(tabs.tabs).toHaveLength(16);
});

it('an entry of the menu opens its list, and its "+" a new document', () => {
  actions.launch(entry('devolucion'));
  actions.launch(entry('devolucion'));
  actions.create(entry('devolucion'));
  actions.create(entry('devolucion'));
  actions.create(entry('venta'));
  expect(tabs.tabs.map(({ title }) => title)).toEqual([
    'Venta',
    'Devoluciones',
    'Nueva devolución',
    'Nueva devolución',
    'Venta',
  ]);
});

it.each([
  ['compra', '#R-12', 'Recepción R-12'],
  ['traslado', 'T-3', 'Traslado T-3'],
  ['venta', undefined, 'Recibo'],
])('names the tab of a %s', (kind, number, title) => {
  expect(actions.tituloDeDocumento(kind, number)).toBe(title);
});

it('a second question cancels the first one', async () => {
  const first = prompt({ title: 'Uno', value: 'algo' });
  const second = prompt();
  expect(await first).toBeNull();
  expect(dialog).toMatchObject({ title: '', value: '', confirmLabel: 'Aceptar' });
  promptConfirm();
  expect(await second).toBe('');
});
