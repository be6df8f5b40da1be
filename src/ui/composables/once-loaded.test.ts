import { expect, it } from 'vitest';
import { effectScope, nextTick, ref } from 'vue';
import { useOnceLoaded } from './once-loaded';

it('does what was asked before the list came in its order, and what comes later at once', async () => {
  const loading = ref(true);
  const taken: string[] = [];
  const screen = effectScope();
  const onceLoaded = screen.run(() => useOnceLoaded(() => loading.value));
  const take = (code: string) => onceLoaded?.(() => taken.push(code));
  take('first');
  take('second');
  await nextTick();
  expect(taken).toEqual([]);
  loading.value = false;
  await nextTick();
  take('third');
  expect(taken).toEqual(['first', 'second', 'third']);
});

it('keeps nobody waiting for a screen that was closed', async () => {
  const screen = effectScope();
  const onceLoaded = screen.run(() => useOnceLoaded(() => true));
  const answer = onceLoaded?.(() => 'taken');
  screen.stop();
  expect(await answer).toBe('taken');
});
