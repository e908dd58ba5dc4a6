// How hot the phone is.
import { normalizeLevel } from '../../map/governors/thermal.ts';
import type { ThermalLevel } from '../../map/ports/phone.ts';
import type { Note } from '../bridge/log.ts';
import type { DeviceInfo, FindPlugin, ThermalStatus } from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';

export interface PhoneHeat {
  /** True when the phone tells. */
  installThermal(): boolean;
  /** Null until it has. */
  thermalState(): ThermalLevel | null;
  /** Tells at once what is known already. The answer ends it. */
  onThermal(heard: (level: ThermalLevel) => void): () => void;
}

/**
 * The level may come under any of four names, and the first that is neither null nor undefined
 * counts. The device profile reads its level through this too.
 */
export const levelOf = (status: ThermalStatus & DeviceInfo): ThermalLevel | null =>
  normalizeLevel(
    status.state ?? status.thermalState ?? status.thermalStatus ?? status.status ?? '',
  );

export function createPhoneHeat(plugin: FindPlugin, note: Note): PhoneHeat {
  const listeners = new Set<(level: ThermalLevel) => void>();
  let current: ThermalLevel | null = null;

  // First answers and later events both come through here. An unknown level or the current one
  // changes nothing, so listeners hear only changes.
  function take(status: ThermalStatus | null): void {
    const level = status && levelOf(status);
    if (!level || level === current) return;
    note('thermal', current ? `${level} (was ${current})` : level);
    // Set before the listeners run, so that `thermalState` gives them the new level.
    current = level;
    for (const heard of listeners) {
      // One listener that throws does not keep the others from hearing.
      try {
        heard(level);
      } catch (error) {
        console.error('heat:', error);
      }
    }
  }

  return {
    installThermal() {
      const own = plugin('VelmoraNative');
      if (!own) return false;
      // Asks for the thermal status and, failing that, for the general device info. The event is
      // subscribed to without waiting for either.
      void (async () => {
        const status = await ifAvailable(() => own.getThermalStatus?.());
        take(status ?? (await ifAvailable(() => own.info?.())));
      })();
      void ifAvailable(() => own.on?.('thermal', take));
      note('thermal', 'listener armed');
      // Says only that the plugin is there; the level may still be null.
      return true;
    },
    thermalState: () => current,
    onThermal(heard) {
      listeners.add(heard);
      if (current) heard(current);
      return () => void listeners.delete(heard);
    },
  };
}
