declare module 'virtual:record-shapes' {
  /** What each operation that writes records takes; scripts/type-shapes.mjs reads it from the stores' types. */
  const shapes: Record<string, Record<string, import('../../types/shapes').Shape>>;
  export default shapes;
}
