import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Only what can't run anything here: a web page in the user's own browser. */
export function openExternal(address: string): void {
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) return;
  const { href } = new URL(address);
  if (process.platform === 'win32') launch('rundll32', ['url.dll,FileProtocolHandler', href]);
  else launch(process.platform === 'darwin' ? 'open' : 'xdg-open', [href]);
}

/** Selects the file where the file manager can; else opens its folder. */
export function showInFolder(path: string): void {
  if (process.platform === 'win32') launch('explorer', [`/select,${path}`]);
  else if (process.platform === 'darwin') launch('open', ['-R', path]);
  else {
    const fileManager = '--session --print-reply --dest=org.freedesktop.FileManager1 /org/freedesktop/FileManager1';
    const address = `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`;
    const args = [...fileManager.split(' '), 'org.freedesktop.FileManager1.ShowItems', address, 'string:'];
    launch('dbus-send', args, () => launch('xdg-open', [dirname(path)]));
  }
}

/** Starts a program that lives on by itself. */
function launch(
  command: string,
  args: string[],
  onFailure = () => console.error(`No se pudo abrir con ${command}.`),
): void {
  const child = spawn(command, args, { stdio: 'ignore', detached: true });
  child.once('error', onFailure);
  child.once('exit', (code) => code && process.platform !== 'win32' && onFailure());
  child.unref();
}
