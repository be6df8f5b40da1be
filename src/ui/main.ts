import './styles/mostral/index.css';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import { avisar } from './composables/usePrompt';
import { keepTabKeyInDialogs } from './keys/dialog-tab-key';
import { instalarNumerosSinSaltos } from './keys/numeros-sin-saltos';
import { refuseCodes } from './keys/refuse-codes';
import { keepSecondClicks } from './keys/second-clicks';
import { readShortYears } from './keys/short-years';
import { readTypedCommas } from './keys/typed-comma';
import { watchScans } from './keys/watch-scans';
import App from './shell/App.vue';
import { installErrorOverlay, showAppError } from './shell/error-overlay';
import { applyStoredTheme } from './shell/useTheme';
import { useCoreStore } from './stores/core-store';
import { registerPosStore } from './stores/pos-store';

function logUncaughtErrors() {
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
    console.error('WINDOW ERROR:', message, filename, lineno, colno, error),
  );
  window.addEventListener('unhandledrejection', ({ reason }) => console.error('UNHANDLED REJECTION:', reason));
}

function tellLinksThatFail() {
  window.addEventListener('link-not-opened', (event) => {
    const address = event instanceof CustomEvent ? String(event.detail) : '';
    void avisar({ title: 'No se pudo abrir el enlace', message: `Ábrelo en tu navegador: ${address}` });
  });
}

applyStoredTheme();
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
  instalarNumerosSinSaltos();
  readTypedCommas();
  readShortYears();
  keepTabKeyInDialogs();
  keepSecondClicks();
  watchScans();
  refuseCodes();
  tellLinksThatFail();
  app.mount('#app');
} catch (error) {
  console.error('MOUNT ERROR:', error);
  showAppError('Error al montar la aplicación', error);
}
