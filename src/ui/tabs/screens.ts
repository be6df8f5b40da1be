import type { Component } from 'vue';

/**
 * Every screen of the program by the name of its file. They are loaded with the window: a screen that arrived
 * later would miss the moment when its tab comes to the front.
 */
const files = import.meta.glob<Component>('../pos/**/*.vue', { eager: true, import: 'default' });

const byName = new Map(
  Object.entries(files).map(([path, screen]) => [path.slice(path.lastIndexOf('/') + 1, -'.vue'.length), screen]),
);

export function screenNamed(name: string) {
  const screen = byName.get(name);
  if (!screen) throw new Error(`No screen is called ${name}.`);
  return screen;
}
