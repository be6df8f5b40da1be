/** How each field that people enter is stored; one that is given empty comes out without value. */
export type FieldRules<Entered> = {
  [Name in keyof Required<Entered>]: (given: Entered[Name] | null) => Entered[Name];
};

type Given<Entered> = { [Name in keyof Entered]?: Entered[Name] | null };

/** The given fields as they are stored. One without value removes what the record said; one left out says nothing. */
export function cleanFields<Entered extends object>(rules: FieldRules<Entered>, given: Given<Entered>) {
  const cleaned: Partial<Entered> = {};
  const clean = <Name extends keyof Entered>(name: Name) => {
    const value = given[name];
    if (value !== undefined) cleaned[name] = rules[name](value);
  };
  for (const name of Object.keys(rules) as (keyof Entered)[]) clean(name);
  return cleaned;
}
