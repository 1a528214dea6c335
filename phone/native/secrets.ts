import type { AppRun } from "../machine/AppRun";

export const secrets = ({ phone }: AppRun) => ({
  ExpoSecureStore: {
    getValueWithKeyAsync: (key: string) => phone.secrets.get(key) ?? null,
    setValueWithKeyAsync: (value: string, key: string) => void phone.secrets.set(key, value),
    deleteValueWithKeyAsync: (key: string) => void phone.secrets.delete(key),
  },
});
