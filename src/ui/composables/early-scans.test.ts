import { expect, it } from 'vitest';
import { nextTick, ref } from 'vue';
import { takeOnceLoaded } from './early-scans';

it('takes every code that came before the list, in its order, and later ones at once', async () => {
  const loading = ref(true);
  const text = ref('');
  const taken: string[] = [];
  const enter = takeOnceLoaded(
    () => loading.value,
    text,
    () => {
      taken.push(text.value);
      text.value = '';
    },
  );
  const scan = (code: string) => {
    text.value += code;
    enter();
  };
  scan('first');
  scan('second');
  await nextTick();
  expect(taken).toEqual([]);
  loading.value = false;
  await nextTick();
  scan('third');
  expect(taken).toEqual(['first', 'second', 'third']);
});
