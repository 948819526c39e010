import type { Device } from '../accounts/devices.ts';
import { printable } from '../log.ts';

export interface PushText {
  title: string;
  subtitle?: string;
  body: string;
}

/** A push message that the app has written to one device. Nobody sends it. */
export interface Push extends PushText {
  device: Device;
}

export const print_push = ({ device, title, subtitle, body }: Push): void =>
  console.log(
    printable(
      `\n  Push message to a device (${device.type})\n${[title, subtitle, body]
        .filter(Boolean)
        .join('\n')
        .replace(/^/gm, '    ')}\n`,
    ),
  );
