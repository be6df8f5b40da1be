/** Whoever asks while a reading is under way gets that one's end. */
export function sharedReading(read: () => Promise<void>) {
  let underWay: Promise<void> | undefined;
  return () => {
    underWay ??= read().finally(() => {
      underWay = undefined;
    });
    return underWay;
  };
}
