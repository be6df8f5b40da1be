import { expect, it } from 'vitest';
import { useAction } from './useAction';

it('runs an action once even if its button is pressed twice, and shows its error until the next try', async () => {
  const { busy, error, run } = useAction();
  let refuse = (_: Error) => {};
  const first = run(
    () =>
      new Promise<string>((_, reject) => {
        refuse = reject;
      }),
  );
  let second = false;
  await run(async () => {
    second = true;
  });
  expect([second, busy.value]).toEqual([false, true]);
  refuse(new Error('No hay stock.'));
  expect(await first).toBeUndefined();
  expect([busy.value, error.value]).toEqual([false, 'No hay stock.']);
  expect(await run(async () => 'hecho')).toBe('hecho');
  expect(error.value).toBe('');
});
