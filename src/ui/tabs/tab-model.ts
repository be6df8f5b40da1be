import { reactive } from 'vue';
import { TAB_KINDS, type TabKind } from './tab-kinds';

/** The most tabs open at once. */
export const MAX_TABS = 16;

export type SaleTabStatus = 'draft' | 'open' | 'paid';

/** What a tab's screen is told: the document to show and how the opener wants it shown. */
export interface TabData {
  [key: string]: unknown;
  /** A quotation that exists, and whether it is being changed. */
  quotationId?: string;
  editing?: boolean;
  /** A customer's return to read; the screen gets the whole row. */
  viewReturn?: { returnId: string; saleNumber: string };
}

export interface Tab {
  readonly id: string;
  readonly type: 'tool' | 'doc';
  readonly kind: TabKind;
  readonly icon: string;
  title: string;
  /** Tells new sales and quotations apart until they have a name. */
  num?: number;
  status?: SaleTabStatus;
  /** The screen holds work that closing would lose. */
  dirty: boolean;
  data?: TabData;
  productId?: string;
  /** Identifies the document of a receipt tab. */
  rkey?: string;
}

/** An empty title counts as none: the tab takes the one of its kind. */
export type TabFields = Partial<Pick<Tab, 'title' | 'num' | 'status' | 'data' | 'productId' | 'rkey'>>;

export const strip = reactive({ tabs: [] as Tab[], activeId: undefined as string | undefined });

/** Ids in the order in which their tabs were last in front, the latest first. */
let recent: string[] = [];
/** Never starts again: a live screen is known by its tab's id. */
let lastId = 0;

export const tabOf = (id: string | undefined) => strip.tabs.find((tab) => tab.id === id);

export const isFull = () => strip.tabs.length >= MAX_TABS;

export function activate(tab: Tab) {
  recent = [tab.id, ...recent.filter((id) => id !== tab.id)];
  strip.activeId = tab.id;
  return tab;
}

/** Right after the active tab, where the eye is. */
function place(tab: Tab) {
  const active = strip.tabs.findIndex(({ id }) => id === strip.activeId);
  strip.tabs.splice(active < 0 ? strip.tabs.length : active + 1, 0, tab);
  return activate(tab);
}

function freeNumber(kind: TabKind) {
  const taken = new Set(strip.tabs.filter((tab) => tab.kind === kind).map((tab) => tab.num));
  let number = 1;
  while (taken.has(number)) number++;
  return number;
}

function build(type: Tab['type'], kind: TabKind, fields: TabFields): Tab {
  const { title, icon } = TAB_KINDS[kind];
  return reactive({ id: `t${++lastId}`, type, kind, icon, dirty: false, ...fields, title: fields.title || title });
}

/** Always a new tab; none when the strip is full. */
export function newDoc(kind: TabKind, fields: TabFields = {}): Tab | undefined {
  if (isFull()) return undefined;
  const { numbered, hasStatus } = TAB_KINDS[kind];
  return place(
    build('doc', kind, {
      ...(numbered && { num: freeNumber(kind) }),
      ...(hasStatus && { status: 'draft' }),
      ...fields,
    }),
  );
}

/** The one tab of a tool. Documents of the same kind are no match: a product's kardex isn't the kardex. */
export function openTool(kind: TabKind, data?: TabData): Tab | undefined {
  const open = strip.tabs.find((tab) => tab.type === 'tool' && tab.kind === kind);
  if (open) {
    if (data) open.data = data;
    return activate(open);
  }
  return isFull() ? undefined : place(build('tool', kind, data ? { data } : {}));
}

export function close(id: string) {
  const position = strip.tabs.findIndex((tab) => tab.id === id);
  if (position < 0) return;
  strip.tabs.splice(position, 1);
  recent = recent.filter((other) => other !== id);
  if (strip.activeId === id) strip.activeId = recent[0];
}

export function reset() {
  strip.tabs = [];
  strip.activeId = undefined;
  recent = [];
}
