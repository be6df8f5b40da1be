import { createPinia, setActivePinia } from 'pinia';
import { createRenderer, nextTick } from 'vue';
import type { Area } from '../../core/types/areas';
import type { CoreOperations, OperationName } from '../../core/types/operations';
import type { CoreSnapshot } from '../../core/types/snapshot';
import { bridge } from './bridge';
import { useCoreStore } from './core-store';
import { registerPosStore } from './pos-store';

export type Answers = {
  [Name in OperationName]?: (
    payload: unknown,
  ) => Awaited<ReturnType<CoreOperations[Name]>> | ReturnType<CoreOperations[Name]>;
};

/** A window without a host: the real store over a core whose answers the test gives. One per test file. */
export async function openTestWindow(answers: Answers) {
  const known: Record<string, ((payload: unknown) => unknown) | undefined> = answers;
  const asked: string[] = [];
  const push = async (changes: Partial<CoreSnapshot>) => {
    pos.$patch(changes);
    // Once for the screens' watchers, once for what they asked of the core.
    await nextTick();
    await new Promise((resolve) => setTimeout(resolve));
  };
  /** What the host tells after a command that touched these areas. */
  const changed = (...areas: Area[]) =>
    push({ areaVersions: Object.fromEntries(areas.map((area) => [area, (pos.areaVersions[area] ?? 0) + 1])) });
  bridge().coreApi = {
    async invoke(channel, payload) {
      const name = channel.slice('core:'.length);
      asked.push(name);
      return known[name]?.(payload);
    },
    onState: () => () => undefined,
    getState: async () => pos.$state,
  };
  setActivePinia(createPinia());
  registerPosStore(useCoreStore);
  const pos = useCoreStore();
  return { pos, push, changed, asked };
}

interface PageNode {
  parent: PageNode | null;
  isConnected?: boolean;
}

/** A page without a browser: enough for screens to be shown, hidden and shown again. */
export const { createApp: createTestApp } = createRenderer<PageNode, PageNode>({
  insert: (node, parent) => {
    node.parent = parent;
  },
  remove: () => undefined,
  createElement: () => ({ parent: null, isConnected: true }),
  createText: () => ({ parent: null }),
  createComment: () => ({ parent: null }),
  setText: () => undefined,
  setElementText: () => undefined,
  parentNode: ({ parent }) => parent,
  nextSibling: () => null,
  patchProp: () => undefined,
});
