import type { Component } from 'vue';

/** In one file of their own: see `loadFurtherScreens`. */
export const furtherScreens = import.meta.glob<Component>(['../pos/**/*.vue', '!../pos/sales/**'], {
  eager: true,
  import: 'default',
});
