import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vite';

/** The window. The host is bundled by scripts/build.mjs with `--ssr`. */
export default defineConfig({
  root: 'src/ui',
  base: '/',
  cacheDir: '../../node_modules/.vite',
  plugins: [vue()],
  build: {
    outDir: '../../dist/window',
    target: 'chrome120',
    assetsInlineLimit: 0,
    cssCodeSplit: false,
  },
});
