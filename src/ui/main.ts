import './styles/mostral/index.css';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import { refuseCodes } from './composables/refuse-codes';
import { keepSecondClicks } from './composables/second-clicks';
import { avisar } from './composables/usePrompt';
import { watchScans } from './composables/watch-scans';
import App from './shell/App.vue';
import { keepTabKeyInDialogs } from './shell/dialog-tab-key';
import { installErrorOverlay, showAppError } from './shell/error-overlay';
import { instalarNumerosSinSaltos } from './shell/numeros-sin-saltos';
import { readShortYears } from './shell/short-years';
import { readTypedCommas } from './shell/typed-comma';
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
