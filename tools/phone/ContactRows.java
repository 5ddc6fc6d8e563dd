// Does with contacts what no package for Android can: those that change one lose what they don't know, such as the nickname,
// the groups and the ringtone. The launcher calls this one like any other plugin.

import android.content.ContentProviderOperation;
import android.content.ContentResolver;
import android.content.Intent;
import android.database.Cursor;
import android.provider.ContactsContract;
import android.provider.ContactsContract.Data;
import android.provider.ContactsContract.RawContacts;
import android.util.Base64;
import androidx.activity.result.ActivityResult;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.ActivityCallback;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.util.ArrayList;
import java.util.Iterator;
import org.json.JSONArray;
import org.json.JSONException;
import org.json.JSONObject;

@CapacitorPlugin(name = "ContactRows")
public class ContactRows extends Plugin {

    /** The column of pictures. */
    private static final String BYTES = "data15";

    /** Gives the "contactId" of the one that the user picks, or nothing. */
    @PluginMethod
    public void pick(PluginCall call) {
        Intent picker = new Intent(Intent.ACTION_PICK, ContactsContract.Contacts.CONTENT_URI);
        startActivityForResult(call, picker, "answerPick");
    }

    @ActivityCallback
    private void answerPick(PluginCall call, ActivityResult result) {
        Intent picked = result.getData();
        JSObject answer = new JSObject();
        if (picked != null && picked.getData() != null) {
            answer.put("contactId", picked.getData().getLastPathSegment());
        }
        if (call != null) call.resolve(answer);
    }

    /** The texts of all rows of a "kind", by the ids of their contacts. */
    @PluginMethod
    public void texts(PluginCall call) {
        String[] columns = { Data.CONTACT_ID, Data.DATA1 };
        String[] kind = { call.getString("kind") };
        JSObject texts = new JSObject();
        ContentResolver contacts = getContext().getContentResolver();
        try (Cursor row = contacts.query(Data.CONTENT_URI, columns, Data.MIMETYPE + " = ?", kind, null)) {
            while (row != null && row.moveToNext()) texts.put(row.getString(0), row.getString(1));
            call.resolve(texts);
        } catch (Exception error) {
            call.reject(error.getMessage(), error);
        }
    }

    /**
     * "changes": a list of what is replaced, each with its "kind", the new "rows" by their columns, and a "type" when only
     * rows of that type are replaced. With "keepsOthers", rows are only added. All of it is done, or nothing.
     */
    @PluginMethod
    public void replace(PluginCall call) {
        try {
            String contact = call.getString("contactId");
            ContentResolver contacts = getContext().getContentResolver();
            String owner = findOwner(contacts, contact);
            JSONArray changes = call.getArray("changes");
            ArrayList<ContentProviderOperation> steps = new ArrayList<>();
            for (int i = 0; i < changes.length(); i++) {
                addSteps(steps, contact, owner, changes.getJSONObject(i));
            }
            contacts.applyBatch(ContactsContract.AUTHORITY, steps);
            call.resolve();
        } catch (Exception error) {
            call.reject(error.getMessage(), error);
        }
    }

    /** A contact may be put together from several accounts. New rows belong to the first. */
    private static String findOwner(ContentResolver contacts, String contact) {
        String[] id = { RawContacts._ID };
        String isOfContact = RawContacts.CONTACT_ID + " = ? and " + RawContacts.DELETED + " = 0";
        try (
            Cursor found = contacts.query(
                RawContacts.CONTENT_URI,
                id,
                isOfContact,
                new String[] { contact },
                RawContacts._ID
            )
        ) {
            if (found == null || !found.moveToFirst()) throw new IllegalArgumentException("not found");
            return found.getString(0);
        }
    }

    private static void addSteps(
        ArrayList<ContentProviderOperation> steps,
        String contact,
        String owner,
        JSONObject change
    ) throws JSONException {
        String kind = change.getString("kind");
        String isReplaced = Data.CONTACT_ID + " = ? and " + Data.MIMETYPE + " = ?";
        ContentProviderOperation.Builder removal = ContentProviderOperation.newDelete(Data.CONTENT_URI);
        if (change.has("type")) {
            String[] values = { contact, kind, change.getString("type") };
            removal.withSelection(isReplaced + " and " + Data.DATA2 + " = ?", values);
        } else {
            removal.withSelection(isReplaced, new String[] { contact, kind });
        }
        if (!change.optBoolean("keepsOthers")) steps.add(removal.build());

        JSONArray rows = change.getJSONArray("rows");
        for (int i = 0; i < rows.length(); i++) {
            JSONObject row = rows.getJSONObject(i);
            ContentProviderOperation.Builder added = ContentProviderOperation.newInsert(Data.CONTENT_URI)
                .withValue(Data.RAW_CONTACT_ID, owner)
                .withValue(Data.MIMETYPE, kind);
            for (Iterator<String> columns = row.keys(); columns.hasNext();) {
                String column = columns.next();
                String value = row.getString(column);
                added.withValue(column, column.equals(BYTES) ? Base64.decode(value, Base64.DEFAULT) : value);
            }
            steps.add(added.build());
        }
    }
}
