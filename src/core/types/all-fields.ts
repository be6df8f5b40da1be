/**
 * Every field of a record by name, one without a value too. What builds a record field by field answers this: a field
 * that joins the record later and is forgotten there doesn't compile, where it would vanish without a word.
 */
export type AllFields<Model> = { [Name in keyof Required<Model>]: Model[Name] };
