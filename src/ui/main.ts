import './styles/mostral/index.css';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import App from './shell/App.vue';
import { installErrorOverlay, showAppError } from './shell/error-overlay';
import { useCoreStore } from './stores/core-store';
import { registerPosStore } from './stores/pos-store';

const SKINS = ['light', 'dim', 'dark'];

/** The skin is in force before anything draws; a name that no skin has would leave the window without colours. */
function applyStoredSkin() {
  try {
    const skin = localStorage.getItem('pos-theme-mode');
    if (skin) document.documentElement.dataset.theme = SKINS.includes(skin) ? skin : 'light';
  } catch {
    // Without storage the page's own skin stays.
  }
}

function logUncaughtErrors() {
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
    console.error('WINDOW ERROR:', message, filename, lineno, colno, error),
  );
  window.addEventListener('unhandledrejection', ({ reason }) => console.error('UNHANDLED REJECTION:', reason));
}

applyStoredSkin();
registerPosStore(useCoreStore);
installErrorOverlay();
logUncaughtErrors();

try {
  const app = createApp(App);
  app.config.errorHandler = (error) => {
    console.error(error);
    showAppError('Error de Vue', error);
  };
  app.use(createPinia());
  app.mount('#app');
} catch (error) {
  console.error('MOUNT ERROR:', error);
  showAppError('Error al montar la aplicación', error);
}
