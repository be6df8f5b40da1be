/*
 * Between two long pieces of work the window rests, so that a scan at the till waits for one of them and not for both.
 */

export const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration));

export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** In ms. A scan takes three such moments to the host and back. */
const MOMENT = 4;

/** The window's other work, such as tidying up its memory, is no rest: after it the moments are counted anew. */
async function letScansThrough() {
  let free = 0;
  for (let tries = 0; free < 3 && tries < 12; tries++) {
    const began = performance.now();
    await pause(MOMENT);
    free = performance.now() - began < 2 * MOMENT ? free + 1 : 0;
  }
}

const ROWS_IN_A_STEP = 5000;

/** Hands out thousands of rows part by part, with a rest between two of them. */
export async function* inSteps<Row>(rows: readonly Row[]) {
  for (let from = 0; from < rows.length; from += ROWS_IN_A_STEP) {
    if (from > 0) await letScansThrough();
    yield rows.slice(from, from + ROWS_IN_A_STEP);
  }
}

/** For what is drawn in two steps: what stands already is in sight first. */
export async function restOnceDrawn() {
  await nextFrame();
  await pause(0); // the frame itself is drawn after its callbacks
  await letScansThrough();
}
