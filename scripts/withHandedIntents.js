/**
 * Patches the source text of MainActivity so that intents are adjusted both when the activity is
 * created and when a new one reaches it. Two known pieces of that source serve as anchors for the
 * insertions. HANDLING contains the CREATE anchor itself, so super.onCreate still runs, after the
 * intent has been settled.
 */
const { withMainActivity } = require("expo/config-plugins");

const IMPORTS = "import android.os.Build";
const CREATE = "    super.onCreate(null)\n  }\n";

const HANDLING = `    // A restored activity gets its first intent again, whose file would be imported a second time.
    val fromHistory = (intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0
    if (savedInstanceState != null || fromHistory) {
      intent = Intent(Intent.ACTION_MAIN).setClass(this, MainActivity::class.java)
    }
    relabelTextFile(intent)
${CREATE}
  override fun onNewIntent(intent: Intent) {
    relabelTextFile(intent)
    super.onNewIntent(intent)
    // React Native drops what comes before it is ready, and then reads the activity's intent.
    if (intent.action == Intent.ACTION_VIEW) setIntent(intent)
  }

  /** expo-sharing takes every "text/plain" for a message, and drops the file that came with it. */
  private fun relabelTextFile(shared: Intent) {
    val isText = shared.action == Intent.ACTION_SEND && shared.type == "text/plain"
    if (isText && shared.hasExtra(Intent.EXTRA_STREAM)) shared.setType("application/octet-stream")
  }
`;

/** Every file or link that is handed to the activity arrives, and arrives once. */
module.exports = (config) =>
  withMainActivity(config, (mod) => {
    const { contents } = mod.modResults;
    // The whole block is already there when the plugin runs on its own output, and a second
    // insertion would declare the methods twice.
    if (contents.includes(HANDLING)) return mod;
    // String.replace returns the text unchanged when it finds no match, so a missing anchor would
    // otherwise go unnoticed.
    if (!contents.includes(IMPORTS) || !contents.includes(CREATE)) {
      throw new Error("MainActivity is not the one that this plugin knows.");
    }
    mod.modResults.contents = contents
      .replace(IMPORTS, `import android.content.Intent\n${IMPORTS}`)
      .replace(CREATE, HANDLING);
    return mod;
  });
