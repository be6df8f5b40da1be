declare module 'virtual:request-shapes' {
  export type Shape = import('../../../core/types/shapes').Shape;

  /** The arguments of each operation, in their order; scripts/type-shapes.mjs reads them from the contract. */
  const shapes: Record<import('../../../core/types/operations').OperationName, Record<string, Shape>>;
  export default shapes;
}
