/** The values that a type allows in one place of a record. The build reads them from the types themselves. */
export type Shape =
  | 'text'
  | 'number'
  | 'flag'
  | 'null'
  | 'absent'
  | { word: string }
  | { oneOf: Shape[] }
  | { list: Shape }
  | { record: Record<string, Shape>; rest?: Shape };
