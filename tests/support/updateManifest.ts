/** A release manifest that the default build settings accept. */
export const RELEASE = {
  schemaVersion: 1,
  platform: "android",
  versionName: "1.2.0",
  versionCode: 121,
  apkUrl: "https://download.velmora.example/android/velmora-1.2.0.apk",
};
