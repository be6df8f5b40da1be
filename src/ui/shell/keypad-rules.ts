/** The text after one key of the keypad: a digit, ".", "back" or "±". Whole numbers refuse the point, and no number has two. */
export function textAfterKey(text: string, key: string, onlyWhole: boolean) {
  if (key === 'back') return text.slice(0, -1);
  if (key === '±') return text.startsWith('-') ? text.slice(1) : `-${text}`;
  if (key === '.') return onlyWhole || text.includes('.') ? text : `${text || '0'}.`;
  return text === '0' ? key : text + key;
}

/** With keys as high as a finger needs, a window of 600 px has room for it above or below any one field. */
const PANEL = { width: 252, height: 270 };
const GAP = 8;
const STEPPER = 48;

interface Box {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

interface Place {
  top: number;
  left: number;
  height: number;
}

/** What the panel may cover at the edge of a dialog: no more than icons and names stand there. */
const COVERED = 56;

interface Surroundings {
  dialog?: Box;
  /** What waits for this number, a product or the till, with the buttons that end it. */
  strip?: Box;
}

const covers = ({ top, left, height }: Place, field: Box) =>
  top < field.bottom && top + height > field.top && left < field.right && left + PANEL.width > field.left;

/**
 * Never over the field: a finger that touches it again would hit a key. Beside the dialog, whose other fields and buttons
 * are needed too, where it leaves the room. Else below the field and its strip, else above them, else as low as the
 * window allows: there beside the strip, or at least over the product's name rather than over the buttons that step down
 * from this number and add the product. Where all of that fails it covers the strip, and in a low window the keys are as
 * low as the room beside the field.
 */
export function panelPosition(
  field: Box,
  windowWidth: number,
  windowHeight: number,
  { dialog, strip = field }: Surroundings = {},
): Place {
  const lowest = Math.max(GAP, windowHeight - PANEL.height - GAP);
  const left = Math.max(GAP, Math.min(field.left, windowWidth - PANEL.width - GAP));
  const places = [
    { top: strip.bottom + GAP, left },
    { top: strip.top - GAP - PANEL.height, left },
    { top: lowest, left: strip.left - GAP - PANEL.width },
    { top: lowest, left: field.left - STEPPER - PANEL.width },
    { top: lowest, left: field.right + GAP },
    { top: field.bottom + GAP, left },
    { top: field.top - GAP - PANEL.height, left },
  ];
  // At the very edge of the window if need be: a few pixels more would hide what is typed first in a field.
  if (dialog && PANEL.width - dialog.left <= COVERED) {
    places.unshift({
      top: Math.min(Math.max(GAP, dialog.top), lowest),
      left: Math.max(0, dialog.left - GAP - PANEL.width),
    });
  }
  const free = places
    .map((place) => ({ ...place, height: PANEL.height }))
    .find(
      (place) =>
        Math.min(place.top, place.left) >= 0 &&
        place.top + place.height <= windowHeight &&
        place.left + PANEL.width <= windowWidth &&
        !covers(place, field),
    );
  if (free) return free;
  const above = field.top - 2 * GAP;
  const below = windowHeight - field.bottom - 2 * GAP;
  return above > below ? { top: GAP, left, height: above } : { top: field.bottom + GAP, left, height: below };
}

const LABEL_LENGTH = 24;

/** What the panel calls the number it takes: the first of these names that the field has. "0.00" is none. */
export function fieldLabel(names: readonly (string | null | undefined)[]) {
  const name = names.find((text) => text && /\p{L}/u.test(text)) ?? 'Número';
  return name.trim().slice(0, LABEL_LENGTH);
}
