import type { Component } from 'vue';

/** The screens that stand there, by the name of their file. */
const byName = new Map<string, Component>();

function add(files: Record<string, Component>) {
  for (const [path, screen] of Object.entries(files)) {
    byName.set(path.slice(path.lastIndexOf('/') + 1, -'.vue'.length), screen);
  }
}

// The day begins with a sale: its screens come with the window.
add(import.meta.glob<Component>('../pos/sales/**/*.vue', { eager: true, import: 'default' }));

let loading: Promise<void> | undefined;

/** All others, which are two thirds of the program: nobody waits for them before the first sale. */
export function loadFurtherScreens() {
  loading ??= import('./further-screens').then(({ furtherScreens }) => add(furtherScreens));
  return loading;
}

export function screenNamed(name: string) {
  const screen = byName.get(name);
  if (!screen) throw new Error(`No screen is called ${name}.`);
  return screen;
}
