/**
 * All fields of a record, each of them present, even if its value is undefined. Functions that build a record field by
 * field answer with this type. If a field joins the record later and is forgotten in such a function, it doesn't
 * compile. Otherwise the field would be lost without a word.
 */
export type AllFields<Model> = { [Name in keyof Required<Model>]: Model[Name] };
