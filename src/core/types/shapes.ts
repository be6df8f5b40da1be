/** What a type allows at one place of a record; read from the types themselves when the program is built. */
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
