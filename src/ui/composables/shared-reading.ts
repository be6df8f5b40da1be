/**
 * One reading for everybody who asks while it is under way. It starts a moment later, so that changes told in one go
 * bring a single one.
 */
export function sharedReading(read: () => Promise<void>) {
  let underWay: Promise<void> | undefined;
  return () => {
    underWay ??= Promise.resolve()
      .then(read)
      .finally(() => {
        underWay = undefined;
      });
    return underWay;
  };
}
