/** The areas whose screens read again after a change that the core's `dataVersion` doesn't tell about. */
export type DataArea = 'catalog' | 'inventory' | 'sales' | 'purchases' | 'quotations';

const eventOf = (area: DataArea) => `tovre:${area}-refresh`;

/** Tells every open screen that stored data of these areas changed. */
export function announceChange(...areas: DataArea[]) {
  for (const area of areas) window.dispatchEvent(new Event(eventOf(area)));
}

/** Calls the listener after each change of these areas, until the returned function is called. */
export function onDataChange(areas: readonly DataArea[], listener: () => void) {
  for (const area of areas) window.addEventListener(eventOf(area), listener);
  return () => {
    for (const area of areas) window.removeEventListener(eventOf(area), listener);
  };
}
