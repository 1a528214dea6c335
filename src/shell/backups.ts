/** Android leaves the app out of its backups by the manifest. A system that copies files needs them marked here. */
export function keepPrivateDataOutOfBackups() {}
