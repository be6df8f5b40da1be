declare module 'virtual:request-shapes' {
  /** What the contract's types allow at one place of a request. */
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

  /** The arguments of each operation, in their order; scripts/request-shapes.mjs reads them from the contract. */
  const shapes: Record<import('../../../core/types/operations').OperationName, Record<string, Shape>>;
  export default shapes;
}
