import { expect, it } from 'vitest';
import { effectScope, nextTick, ref } from 'vue';
import { useOnceLoaded } from './once-loaded';

it('runs the actions that waited for the list in their order, and later ones at once', async () => {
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

it('runs the waiting actions when their screen is closed', async () => {
  const screen = effectScope();
  const onceLoaded = screen.run(() => useOnceLoaded(() => true));
  const answer = onceLoaded?.(() => 'taken');
  screen.stop();
  expect(await answer).toBe('taken');
});
