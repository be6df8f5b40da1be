import { scryptSync } from 'node:crypto';
import { expect, it } from 'vitest';
import { hashSecret, verifySecret } from './pin';

it('writes salted verifiers that accept only their own PIN', async () => {
  const [one, other] = await Promise.all([hashSecret('1234'), hashSecret('1234')]);
  expect(one).toMatch(/^scrypt\$[0-9a-f]{32}\$[0-9a-f]{128}$/);
  expect(one).not.toBe(other);
  expect(await verifySecret('1234', one)).toBe(true);
  expect(await verifySecret('1235', one)).toBe(false);
});

it('reads existing verifiers, in upper or lower case letters', async () => {
  const salt = Buffer.from('a1b2', 'hex');
  const key = scryptSync('4321', salt, 64, { N: 16384, r: 8, p: 1 }).toString('hex').toUpperCase();
  expect(await verifySecret('4321', `scrypt$A1B2$${key}`)).toBe(true);
});

it('accepts nothing against a damaged verifier', async () => {
  const good = await hashSecret('');
  expect(await verifySecret('', good)).toBe(true);
  const damaged = [null, '', 'scrypt', `${good}$`, good.replace('scrypt', 'SCRYPT'), good.slice(0, -2), `${good}00`];
  for (const verifier of [...damaged, good.replace(/.$/, 'g')]) expect(await verifySecret('', verifier)).toBe(false);
});
