/**
 * For each field that people enter, the function that gives the value to store. For an empty input that is undefined,
 * unless the field is required.
 */
export type FieldRules<Entered> = {
  [Name in keyof Required<Entered>]: (given: Entered[Name] | null) => Entered[Name];
};

type Given<Entered> = { [Name in keyof Entered]?: Entered[Name] | null };

/**
 * The given fields as they are stored. One that comes out undefined removes the stored value. One that wasn't given is
 * left out, and the stored value stays.
 */
export function cleanFields<Entered extends object>(rules: FieldRules<Entered>, given: Given<Entered>) {
  const cleaned: Partial<Entered> = {};
  const clean = <Name extends keyof Entered>(name: Name) => {
    const value = given[name];
    if (value !== undefined) cleaned[name] = rules[name](value);
  };
  for (const name of Object.keys(rules) as (keyof Entered)[]) clean(name);
  return cleaned;
}
