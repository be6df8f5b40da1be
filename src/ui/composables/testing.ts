import { vi } from 'vitest';
import { nextTick } from 'vue';
import { watchScans } from './watch-scans';

/** What has the cursor: a text of the screen, and what Enter does there. */
export interface TestCursor {
  /** Another one is another field, whose text is selected. */
  key: unknown;
  read: () => string;
  write: (text: string) => void;
  enter: () => unknown;
}

type Listener = (event: Record<string, unknown>) => void;

/** An input of a page without a browser. */
class TestField {
  value = '';
  type = 'text';
  dataset = {};
  isSelected = true;
  tell: () => void = () => undefined;
  matches = () => true;
  select = () => {
    this.isSelected = true;
  };
  dispatchEvent = () => this.tell();
}

/**
 * A keyboard and a scanner over a page without a browser: their keys go through `watchScans`, and what that leaves of them
 * to the field that has the cursor. Time passes only between the keys.
 */
export async function openTestKeyboard(cursor: () => TestCursor, pass: (milliseconds: number) => void) {
  const listeners: [type: string, listener: Listener][] = [];
  const document = { querySelectorAll: () => [], activeElement: undefined as unknown };
  Object.assign(globalThis, {
    ...{ document, HTMLInputElement: TestField },
    ...{ HTMLTextAreaElement: class {}, HTMLSelectElement: class {} },
    window: Object.assign(new EventTarget(), {
      addEventListener: (type: string, listener: Listener) => listeners.push([type, listener]),
    }),
  });
  watchScans();

  let now = 1000;
  let field = new TestField();
  let key: unknown = 'none yet';

  /** True when nobody stopped it. */
  function emit(type: string, about: object = {}) {
    let goesOn = true;
    let isDone = true;
    const event = {
      ...{ type, target: field, timeStamp: now, isTrusted: true, getModifierState: () => false, ...about },
      preventDefault: () => {
        goesOn = false;
      },
      stopImmediatePropagation: () => {
        isDone = false;
      },
    };
    for (const [heard, listener] of listeners) if (heard === type && isDone) listener(event);
    return goesOn && isDone;
  }

  async function press(name: string, pause: number) {
    pass(pause);
    now += pause;
    await nextTick();
    const place = cursor();
    if (place.key !== key) {
      field = new TestField();
      key = place.key;
      document.activeElement = field;
      field.tell = () => place.write(field.value);
      field.value = place.read();
    }
    const goesOn = emit('keydown', { key: name });
    if (goesOn && name === 'Enter') place.enter();
    if (!goesOn || name.length > 1) return nextTick();
    emit('beforeinput');
    field.value = field.isSelected ? name : field.value + name;
    field.isSelected = false;
    if (emit('input')) field.tell();
  }

  return {
    press: (name: string) => press(name, 400),
    async type(text: string) {
      for (const name of text) await press(name, 90);
    },
    async scan(code: string) {
      let pause = 400;
      for (const name of [...code, 'Enter']) {
        await press(name, pause);
        pause = 5;
      }
      // What was held back of it is taken one after the other.
      for (let turn = 0; turn < 20; turn++) await nextTick();
    },
  };
}

interface TestEntry {
  product?: { productId: string };
  quantity: string;
  box: { text: string; enter: () => unknown };
  confirm: () => unknown;
}

/**
 * The same where goods enter a document: the cursor stands in the box or, once a product waits, in its quantity. Timers
 * stand still but for the pauses between the keys.
 */
export function openEntryKeyboard(entry: TestEntry, added: readonly unknown[]) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  return openTestKeyboard(
    () => ({
      key: [added.length, entry.product?.productId].join(),
      read: () => (entry.product ? entry.quantity : entry.box.text),
      write: (text) => {
        if (entry.product) entry.quantity = text;
        else entry.box.text = text;
      },
      enter: () => (entry.product ? entry.confirm() : entry.box.enter()),
    }),
    (milliseconds) => vi.advanceTimersByTime(milliseconds),
  );
}
