/** Why the terminal can't start, in one sentence for the person in front of it. */
export class StartError extends Error {}
