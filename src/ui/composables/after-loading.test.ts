import { expect, it } from 'vitest';
import { nextTick, ref } from 'vue';
import { afterLoading } from './after-loading';

it('does what was last wanted once the list is there, and from then on at once', async () => {
  const loading = ref(true);
  const onceLoaded = afterLoading(() => loading.value);
  const done: string[] = [];
  onceLoaded(() => done.push('first'));
  onceLoaded(() => done.push('second'));
  await nextTick();
  expect(done).toEqual([]);
  loading.value = false;
  await nextTick();
  expect(done).toEqual(['second']);
  onceLoaded(() => done.push('third'));
  expect(done).toEqual(['second', 'third']);
});
