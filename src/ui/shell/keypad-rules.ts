/** The text after one key of the keypad: a digit, ".", "back" or "±". Whole numbers refuse the point, and no number has two. */
export function textAfterKey(text: string, key: string, onlyWhole: boolean) {
  if (key === 'back') return text.slice(0, -1);
  if (key === '±') return text.startsWith('-') ? text.slice(1) : `-${text}`;
  if (key === '.') return onlyWhole || text.includes('.') ? text : `${text || '0'}.`;
  return text === '0' ? key : text + key;
}

const PANEL = { width: 252, height: 300 };
const GAP = 8;
const STEPPER = 48;

interface Box {
  top: number;
  left: number;
  bottom: number;
}

/** What the panel may cover at the edge of a dialog: no more than icons and names stand there. */
const COVERED = 56;

interface Surroundings {
  dialog?: Box;
  /** What waits for this number, a product or the till, with the buttons that end it. */
  strip?: Box;
}

/**
 * Beside the dialog, whose other fields and buttons are needed too, where it leaves the room. Else beside the field and
 * inside the window: below it and its strip, else above them, else as low as the window allows: there beside the strip,
 * or at least over the product's name rather than over the buttons that step down from this number and add the product.
 */
export function panelPosition(
  field: Box,
  windowWidth: number,
  windowHeight: number,
  { dialog, strip = field }: Surroundings = {},
) {
  const lowest = Math.max(GAP, windowHeight - PANEL.height - GAP);
  if (dialog && PANEL.width - dialog.left <= COVERED) {
    const top = Math.min(Math.max(GAP, dialog.top), lowest);
    // At the very edge of the window if need be: a few pixels more would hide what is typed first in a field.
    return { top, left: Math.max(0, dialog.left - GAP - PANEL.width) };
  }
  const below = strip.bottom + GAP;
  const above = strip.top - GAP - PANEL.height;
  const top = below + PANEL.height <= windowHeight ? below : above >= 0 ? above : lowest;
  const beside = [strip.left - GAP, field.left - STEPPER].find((right) => right >= PANEL.width);
  if (top === lowest && strip !== field && beside) return { top, left: beside - PANEL.width };
  const rightmost = Math.max(GAP, windowWidth - PANEL.width - GAP);
  return { top, left: Math.min(Math.max(GAP, field.left), rightmost) };
}

const LABEL_LENGTH = 24;

/** What the panel calls the number it takes: the first of these names that the field has. */
export function fieldLabel(names: readonly (string | null | undefined)[]) {
  const name = names.find((text) => text?.trim()) ?? 'Número';
  return name.trim().slice(0, LABEL_LENGTH);
}
