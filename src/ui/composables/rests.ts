/*
 * Between two long pieces of work the window rests, so that a scan at the till waits for one of them and not for both.
 */

/** In ms: as long as a scan takes to the host and back. */
const SCAN = 12;

const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration));

export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** Whether the window was free all the while: what came in between, such as tidying up its memory, takes from a rest. */
async function rested() {
  const began = performance.now();
  await pause(SCAN);
  return performance.now() - began < 2 * SCAN;
}

export async function letScansThrough() {
  for (let tries = 0; tries < 3; tries++) if (await rested()) return;
}

/** For what is drawn in two steps: what stands already is in sight first. */
export async function restOnceDrawn() {
  await nextFrame();
  await pause(0); // the frame itself is drawn after its callbacks
  await letScansThrough();
}
