/*
 * Between two long pieces of work the window rests, so that a scan at the till waits for one of them and not for both.
 */

/** In ms: as long as a scan takes to the host and back. */
const SCAN = 12;

const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration));

export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

export const letScansThrough = () => pause(SCAN);

/** For what is drawn in two steps: what stands already is in sight first. */
export async function restOnceDrawn() {
  await nextFrame();
  await pause(0); // the frame itself is drawn after its callbacks
  await letScansThrough();
}
