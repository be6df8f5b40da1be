/* What scripts/type-shapes.mjs reads from the program's types. */

declare module 'virtual:record-shapes' {
  /** What each operation that writes records takes. */
  const shapes: Record<string, Record<string, import('../../types/shapes').Shape>>;
  export default shapes;
}

declare module 'virtual:event-shapes' {
  /** What each type of event carries, by its area. */
  const shapes: Record<string, Record<string, import('../../types/shapes').Shape>>;
  export default shapes;
}
