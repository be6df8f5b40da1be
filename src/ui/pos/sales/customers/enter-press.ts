/** What of a keyboard event tells an Enter. */
type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'keyCode' | 'isComposing' | 'repeat' | 'preventDefault'>;

/** The code of a key that a text composition took, as on Windows with suggestions on. */
const TAKEN_BY_COMPOSITION = 229;

const isEnter = ({ key, code, keyCode }: KeyPress) =>
  key === 'Enter' || keyCode === 13 || code === 'Enter' || code === 'NumpadEnter';

/**
 * One Enter, one choice. It can reach the search field as the press of a key, as the end of a composition, as the
 * release of a key whose press nobody recognised, or as several of them; and the dialog itself may have been opened by
 * an Enter whose release arrives here.
 */
export function createEnterPress(choose: () => void) {
  let wentDownHere = false;
  let handled = false;
  let pending = false;

  return {
    /** True when the event was dealt with here. */
    keyDown(event: KeyPress) {
      const enter = isEnter(event);
      if (enter && event.repeat) {
        event.preventDefault();
        return true;
      }
      wentDownHere = true;
      if (event.isComposing || event.keyCode === TAKEN_BY_COMPOSITION) {
        pending ||= enter;
        return true;
      }
      if (!enter) return false;
      event.preventDefault();
      handled = true;
      choose();
      return true;
    },

    compositionEnd() {
      if (!pending) return;
      pending = false;
      handled = true;
      choose();
    },

    keyUp(event: KeyPress) {
      if (!isEnter(event)) return;
      const missed = pending || (wentDownHere && !handled);
      pending = false;
      handled = false;
      wentDownHere = false;
      if (!missed) return;
      event.preventDefault();
      choose();
    },
  };
}
